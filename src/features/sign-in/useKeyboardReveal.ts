import { getCurrentInstance, nextTick, onBeforeUnmount, onMounted, ref } from 'vue'
import { onKeyboardHeightChange, visualViewportHeight } from '@/platform/input/keyboard'
import { isH5Platform, isWeixinPlatform } from '@/platform/probes'
import { currentWindowSize, measureElement, onWindowResize, type WindowSize } from '@/platform/screen/window'

/** Browser bars come and go by less than this; a keyboard takes more. */
const SHRINK_TOLERANCE = 40
const GAP_ABOVE_KEYBOARD = 18
/** The window has its full height again only when the keyboard has slid away. */
const REMEASURE_DELAY_MS = 320

/**
 * Keeps the focused field above the on-screen keyboard. Some platforms shrink the window for the keyboard and others
 * cover it; which one happened shows against the baseline, the window's height without a keyboard.
 * The fields' ids must stand in the calling component's own template.
 */
export function useKeyboardReveal() {
  const owner = getCurrentInstance()?.proxy
  const scrollTarget = ref('')
  /** Room below the form, so that it can scroll out from under a keyboard that covers the window. */
  const bottomSpace = ref(0)

  let focusedId = ''
  let isKeyboardActive = false
  let keyboardHeight = 0
  let baseline: number | undefined
  let remeasureTimer: ReturnType<typeof setTimeout> | undefined
  let stopListening: Array<(() => void) | null> = []

  const isKeyboardUp = () => isKeyboardActive || keyboardHeight > 0
  const isShrunk = (height: number, from: number) => height > 0 && height < from - SHRINK_TOLERANCE

  function cancelRemeasure() {
    clearTimeout(remeasureTimer)
    remeasureTimer = undefined
  }

  function scheduleRemeasure() {
    cancelRemeasure()
    remeasureTimer = setTimeout(() => {
      remeasureTimer = undefined
      if (!isKeyboardUp()) baseline = currentWindowSize().height ?? baseline
    }, REMEASURE_DELAY_MS)
  }

  function visibleArea(windowHeight: number): { bottom: number; covered: number } {
    const fullHeight = baseline ?? windowHeight
    const viewportHeight = isH5Platform() ? visualViewportHeight() : 0
    if (isShrunk(viewportHeight, fullHeight)) return { bottom: viewportHeight, covered: 0 }
    if (isShrunk(windowHeight, fullHeight)) return { bottom: windowHeight, covered: 0 }
    return { bottom: windowHeight - keyboardHeight, covered: keyboardHeight }
  }

  async function revealFocusedField() {
    await nextTick()
    const id = focusedId
    const { height } = currentWindowSize()
    if (!id || !height) return
    const visible = visibleArea(height)
    bottomSpace.value = visible.covered

    await nextTick()
    const fieldBottom = (await measureElement(id, owner))?.bottom
    if (focusedId !== id || fieldBottom === undefined || visible.bottom <= 0) return
    scrollTarget.value = fieldBottom > visible.bottom - GAP_ABOVE_KEYBOARD ? id : ''
  }

  function focusField(id: string) {
    const { height } = currentWindowSize()
    if (height && !isShrunk(height, baseline ?? height)) {
      baseline = height
      cancelRemeasure()
    }
    focusedId = id
    isKeyboardActive = true
    void revealFocusedField()
  }

  function leaveField(id: string) {
    // The mini-program may report the next field's focus before this one's blur.
    if (focusedId !== id) return
    focusedId = ''
    scrollTarget.value = ''
  }

  function resetKeyboard() {
    focusedId = ''
    isKeyboardActive = false
    keyboardHeight = 0
    bottomSpace.value = 0
    scrollTarget.value = ''
  }

  function followKeyboard(height: number) {
    if (height > 0) {
      keyboardHeight = height
      cancelRemeasure()
      void revealFocusedField()
    } else {
      resetKeyboard()
      scheduleRemeasure()
    }
  }

  function followResize({ height }: WindowSize) {
    if (isKeyboardUp()) void revealFocusedField()
    else if (remeasureTimer === undefined) baseline = height ?? baseline
  }

  /** WeChat closes the keyboard on such a tap without always reporting it. */
  function tapOutsideFields() {
    if (isWeixinPlatform() && isKeyboardActive) followKeyboard(0)
  }

  onMounted(() => {
    baseline = currentWindowSize().height
    stopListening = [onKeyboardHeightChange(followKeyboard), onWindowResize(followResize)]
  })

  onBeforeUnmount(() => {
    cancelRemeasure()
    resetKeyboard()
    stopListening.forEach(stop => stop?.())
  })

  return { scrollTarget, bottomSpace, focusField, leaveField, resetKeyboard, tapOutsideFields }
}
