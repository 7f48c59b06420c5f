import { onBeforeUnmount, readonly, ref, watch } from 'vue'

export const FLYOUT_ID = 'next-sidebar-history-flyout'
export const FLYOUT_BUTTON_ID = 'next-sidebar-history-button'

/** Time for the pointer to cross the gap between the button and the flyout. */
const CLOSE_DELAY_MS = 180

interface FlyoutConditions {
  /** The rail is shown and there is a history to list. */
  isAvailable(): boolean
  activePage(): string
  /** A session's menu or a dialog lies over the flyout, so the pointer leaves without the user being done. */
  isCovered(): boolean
}

export function useHistoryFlyout({ isAvailable, activePage, isCovered }: FlyoutConditions) {
  const isOpen = ref(false)
  let closeTimer: ReturnType<typeof setTimeout> | undefined

  function open() {
    if (!isAvailable()) return
    clearTimeout(closeTimer)
    isOpen.value = true
  }

  function close() {
    clearTimeout(closeTimer)
    isOpen.value = false
  }

  function closeSoon() {
    clearTimeout(closeTimer)
    closeTimer = setTimeout(() => {
      if (!isCovered()) close()
    }, CLOSE_DELAY_MS)
  }

  watch([isAvailable, activePage], ([available, page]) => {
    if (!available || page !== 'chat') close()
  })
  onBeforeUnmount(close)

  return { isOpen: readonly(isOpen), open, close, closeSoon }
}

export type HistoryFlyout = ReturnType<typeof useHistoryFlyout>
