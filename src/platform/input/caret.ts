import { attempt } from '@/utils/attempt'
import { topPage } from '../routes/pageStack'

/** Calls a function of nativeView.ts in the native app. Answers false elsewhere. */
function callView(name: 'placeCaret' | 'showText', ...values: (string | number)[]): boolean {
  const view = attempt(() => topPage()?.$getAppWebview?.())
  view?.evalJS(`${name}(${values.map(value => JSON.stringify(value)).join()})`)
  return Boolean(view)
}

/**
 * In the native app: shows the text in a multi-line field of the top page, focuses it and puts the caret there.
 * Answers false elsewhere.
 */
export function placeNativeCaret(fieldId: string, text: string, caret: number, selectionEnd = caret): boolean {
  return callView('placeCaret', fieldId, text, caret, selectionEnd)
}

/** In the native app: shows a text that the user has not typed, and keeps the caret with its text. */
export function showNativeText(fieldId: string, text: string): boolean {
  return callView('showText', fieldId, text)
}

/** In the field that has the focus. Null without one, and where the platform can't tell. */
export async function readSelection(): Promise<{ start: number; end: number } | null> {
  try {
    const { start, end } = await uni.getSelectedTextRange()
    return { start: start!, end: end! }
  } catch {
    return null
  }
}
