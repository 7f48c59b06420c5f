import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { useViewport } from '@/components/layout/useViewport'
import { hideKeyboard, onKeyboardHeightChange } from '@/platform/input/keyboard'
import { isAppPlatform, isIosApp, isWeixinPlatform } from '@/platform/probes'
import { currentWindowGeometry } from '@/platform/screen/window'

interface KeyboardNeeds {
  isShown(): boolean
  /** The composer or the message editor is in use. A keyboard that opens for anything else is not the chat's. */
  isTyping(): boolean
  leaveField(): void
}

/** The on-screen keyboard, and how much of the chat it hides. */
export function useSoftKeyboard({ isShown, isTyping, leaveField }: KeyboardNeeds) {
  const viewport = useViewport()
  /** Elsewhere the platform moves or shrinks the page. */
  const padsItself = isIosApp() || isWeixinPlatform()
  const reportedHeight = ref(0)
  const heightWithoutKeyboard = ref(viewport.height.value)

  const keyboardHeight = computed(() => (isTyping() ? reportedHeight.value : 0))
  const keyboardInset = computed(() => {
    if (!padsItself || keyboardHeight.value === 0) return 0
    // Some systems shrink the window as well; that part of the keyboard hides nothing.
    const shrunkBy = Math.max(0, heightWithoutKeyboard.value - viewport.height.value)
    // The chat ends above the window's safe edge, which the keyboard covers too.
    return Math.max(0, keyboardHeight.value - shrunkBy - currentWindowGeometry().safeBottom)
  })

  function dismissKeyboard() {
    leaveField()
    reportedHeight.value = 0
    hideKeyboard()
  }

  watch([isTyping, viewport.width], () => {
    if (reportedHeight.value === 0) heightWithoutKeyboard.value = viewport.height.value
  })
  watch(isShown, shown => shown || dismissKeyboard(), { flush: 'post' })
  // After a rotation the reported height is that of the other orientation.
  if (isAppPlatform()) watch(viewport.width, dismissKeyboard)
  onBeforeUnmount(onKeyboardHeightChange(height => (reportedHeight.value = Math.max(0, height))))

  return { padsItself, keyboardHeight, keyboardInset }
}
