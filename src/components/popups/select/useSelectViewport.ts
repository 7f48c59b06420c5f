import { onBeforeUnmount, watch } from 'vue'
import { onKeyboardHeightChange } from '@/platform/input/keyboard'
import { currentWindowSize, onWindowResize, type WindowSize } from '@/platform/screen/window'
import { closeSelectPopup, selectPopupState as request, updateSelectPopup } from '../popupSlots'

/** Keeps the open list clear of the on-screen keyboard. A new width moves the trigger, so it closes the list. */
export function useSelectViewport(): void {
  let heightAtOpen = 0

  function setHeight(height: number) {
    if (request.value) updateSelectPopup(request.value.id, { viewport: { ...request.value.viewport, height } })
  }

  function followResize({ width, height }: WindowSize) {
    if (width !== request.value?.viewport.width) closeSelectPopup()
    else if (height) setHeight(height)
  }

  /** Some systems shrink the window for the keyboard; the others lay the keyboard over it. */
  function followKeyboard(keyboardHeight: number) {
    if (!request.value) return
    const windowHeight = currentWindowSize().height ?? heightAtOpen
    setHeight(windowHeight < heightAtOpen ? windowHeight : Math.max(1, heightAtOpen - keyboardHeight))
  }

  watch(
    () => request.value?.id,
    () => (heightAtOpen = request.value?.viewport.height ?? 0),
    { flush: 'sync', immediate: true },
  )

  const releaseResize = onWindowResize(followResize)
  onBeforeUnmount(() => releaseResize?.())
  onBeforeUnmount(onKeyboardHeightChange(followKeyboard))
}
