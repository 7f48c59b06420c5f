import { attempt } from '@/utils/attempt'
import { openPages } from '../routes/pageStack'
import type { TextChange } from './textChange'

/** Calls a function of nativeView.ts in the native app, where the page that has the field reacts. Answers false elsewhere. */
function callView(name: 'placeCaret' | 'showText' | 'changeText', ...values: unknown[]): boolean {
  const views = openPages().map(page => attempt(() => page.$getAppWebview?.()))
  for (const view of views) view?.evalJS(`${name}(${values.map(value => JSON.stringify(value)).join()})`)
  return views.some(Boolean)
}

/**
 * In the native app: shows the text in a multi-line field, focuses it and puts the caret there.
 * Answers false elsewhere.
 */
export function placeNativeCaret(fieldId: string, text: string, caret: number, selectionEnd = caret): boolean {
  return callView('placeCaret', fieldId, text, caret, selectionEnd)
}

/** In the native app: shows a text that the user has not typed, and keeps the caret with its text. */
export function showNativeText(fieldId: string, text: string): boolean {
  return callView('showText', fieldId, text)
}

/** In the native app: makes those of the changes that the field doesn't have yet, between two keys. */
export function changeNativeText(fieldId: string, changes: readonly TextChange[]): void {
  callView('changeText', fieldId, changes)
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
