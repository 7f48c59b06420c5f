import { attempt } from '@/utils/attempt'
import { topPage } from '../routes/pageStack'

/**
 * In the native app: shows the text in a multi-line field of the top page, focuses it and puts the caret there.
 * Answers false elsewhere.
 */
export function placeNativeCaret(fieldId: string, text: string, caret: number, selectionEnd = caret): boolean {
  const view = attempt(() => topPage()?.$getAppWebview?.())
  view?.evalJS(`placeCaret(${[fieldId, text, caret, selectionEnd].map(value => JSON.stringify(value)).join()})`)
  return Boolean(view)
}
