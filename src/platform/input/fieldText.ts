// Shows in a text field what somebody else has written while the user may be typing there. For the web page and for the
// views of the native app.
import { followText, sharedEnds } from '@/utils/followText'
import { onDocumentEvent } from './documentEvents'

let composingField: EventTarget | null = null
/** Came while an input method was composing a word, which it would have broken off. */
let waiting: { text: string; heldText: string } | null = null

function write(field: HTMLTextAreaElement, text: string): void {
  const { value, selectionStart, selectionEnd, selectionDirection } = field
  field.value = text
  // Only with the focus: Safari gives it to a field whose selection is set.
  if (document.activeElement === field) {
    const place = followText(value, text)
    field.setSelectionRange(place(selectionStart), place(selectionEnd), selectionDirection)
  }
  // The native framework keeps a copy of the text, which it would bring back.
  field.dispatchEvent(new Event('input'))
}

/** The caret and the selection stay with their text. */
export function showFieldText(field: HTMLTextAreaElement, text: string): void {
  if (field === composingField) waiting = { text, heldText: waiting?.heldText ?? field.value }
  else if (field.value !== text) write(field, text)
}

export const isComposingIn = (field: EventTarget) => field === composingField

/** Puts the word into the text that came meanwhile. */
function endComposition(field: HTMLTextAreaElement): void {
  composingField = null
  if (!waiting) return
  const { text, heldText } = waiting
  waiting = null
  const [start, end] = sharedEnds(heldText, field.value)
  const word = field.value.slice(start, field.value.length - end)
  const place = followText(heldText, text)
  const from = place(start)
  write(field, text.slice(0, from) + word + text.slice(Math.max(from, place(heldText.length - end))))
}

function beginComposition(field: EventTarget | null): void {
  composingField = field
  // A field that was taken away in the middle of a word never tells of its end.
  waiting = null
}

onDocumentEvent('compositionstart', event => beginComposition(event.target), { capture: true })
onDocumentEvent('compositionend', event => endComposition(event.target as HTMLTextAreaElement), { capture: true })
// What the field holds until then still lacks the other text, and nobody may take it for the user's version.
onDocumentEvent('input', event => waiting && event.target === composingField && event.stopImmediatePropagation(), {
  capture: true,
})
