import { computed, getCurrentInstance, nextTick, onBeforeUnmount, watch } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import { measureElement } from '@/platform/screen/window'
import { panelViewport } from './panelViewport'
import type { AnchorRect, PopupViewport } from './placement'

interface Opening {
  id: string
  anchor: AnchorRect
  viewport: PopupViewport
}

interface PopupTriggerOptions {
  idPrefix: string
  slot: { readonly value: { id: string } | null }
  /** Active and enabled. */
  isUsable(): boolean
  /** Fills the slot. `isCurrent` answers whether a choice made in this popup may still be passed on. */
  open(opening: Opening, isCurrent: () => boolean): void
  close(id: string): void
}

/** Runs `close` whenever what a popup is anchored to moves away or goes out of sight, unmounting included. */
export function onAnchorLost(close: () => void): void {
  watch(useSidebarCollapsed(), () => close(), { flush: 'sync' })
  usePageVisible(isVisible => isVisible || close())
}

/** What the select and the date input share: measuring themselves, and dropping an opening that was overtaken. */
export function usePopupTrigger(options: PopupTriggerOptions) {
  const instance = getCurrentInstance()
  const id = options.idPrefix + (instance?.uid ?? Math.random().toString(36).slice(2))
  /** A wrapper of the button is what is measured: the mini-program cannot query into a child component. */
  const anchorId = `${id}-anchor`
  const isOpen = computed(() => options.slot.value?.id === id)

  let openCount = 0
  let isUnmounted = false

  async function open() {
    const opening = ++openCount
    const isCurrent = () => opening === openCount && !isUnmounted && options.isUsable()
    await nextTick()
    const viewport = panelViewport()
    const rect = await measureElement(anchorId, instance?.proxy)
    if (!rect?.width || !rect.height || !isCurrent()) return
    const anchor = { left: rect.left ?? 0, top: rect.top ?? 0, width: rect.width, height: rect.height }
    options.open({ id, anchor, viewport }, isCurrent)
  }

  function close() {
    openCount++
    options.close(id)
  }

  function toggle() {
    if (!options.isUsable()) return
    if (isOpen.value) close()
    else void open()
  }

  watch(options.isUsable, isUsable => isUsable || close())
  onBeforeUnmount(() => (isUnmounted = true))
  onAnchorLost(close)

  return { id, anchorId, isOpen, toggle, close }
}
