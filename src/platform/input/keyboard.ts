/** The on-screen keyboard. Nothing here throws. */
import { attempt } from '@/utils/attempt'

/** Returns the function that stops listening. A browser reports nothing: there the visual viewport shrinks. */
export function onKeyboardHeightChange(report: (height: number) => void): () => void {
  const listener = (event: { height: number }) => report(event.height)
  attempt(() => uni.onKeyboardHeightChange(listener))
  return () => void attempt(() => uni.offKeyboardHeightChange(listener))
}

/** The height of what a browser shows above its keyboard; 0 elsewhere. */
export function visualViewportHeight(): number {
  return attempt(() => window.visualViewport?.height) ?? 0
}

/** A browser hides its keyboard by itself when the field loses the focus. */
export function hideKeyboard(): void {
  // #ifndef H5
  attempt(() => uni.hideKeyboard())
  // #endif
}
