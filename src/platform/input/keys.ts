/** Key presses, which only the web reports. */
import { onDocumentEvent } from './documentEvents'

/** What shared code may know of a key event. */
export interface KeyPress {
  key: string
  keyCode?: number
  isComposing?: boolean
  defaultPrevented?: boolean
  preventDefault(): void
  stopPropagation(): void
}

/** Safari ends a composition before the key that ended it arrives; only this code gives that key away. */
const COMPOSING_KEY_CODE = 229

/** Whether the key belongs to an input method that is putting a word together. */
export function isComposingKey(press: Pick<KeyPress, 'keyCode' | 'isComposing'>): boolean {
  return press.isComposing === true || press.keyCode === COMPOSING_KEY_CODE
}

/** Escape, unless it only ends the word that an input method is putting together. */
export function isEscapeKey(press: Pick<KeyPress, 'key' | 'keyCode' | 'isComposing'>): boolean {
  return press.key === 'Escape' && !isComposingKey(press)
}

/** Hears every key before the focused element does, and answers the release function. Silent outside the web. */
export function onDocumentKey(listener: (press: KeyPress) => void): () => void {
  return onDocumentEvent('keydown', listener, { capture: true })
}
