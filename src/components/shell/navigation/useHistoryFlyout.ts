import { onBeforeUnmount, readonly, ref, watch } from 'vue'
import { useDelay } from '@/components/timing/useDelay'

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
  const closing = useDelay(closeUnlessCovered, CLOSE_DELAY_MS)

  function open() {
    if (!isAvailable()) return
    closing.cancel()
    isOpen.value = true
  }

  function close() {
    closing.cancel()
    isOpen.value = false
  }

  function closeUnlessCovered() {
    if (!isCovered()) close()
  }

  watch([isAvailable, activePage], ([available, page]) => {
    if (!available || page !== 'chat') close()
  })
  onBeforeUnmount(close)

  return { isOpen: readonly(isOpen), open, close, closeSoon: closing.restart }
}

export type HistoryFlyout = ReturnType<typeof useHistoryFlyout>
