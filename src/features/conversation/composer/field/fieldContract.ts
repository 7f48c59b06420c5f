import type { KeyPress } from '@/platform/input/keys'

export interface FieldState {
  caret: number
  selectionEmpty: boolean
  /** Outlasts a blur for a moment, so that a tap on a suggestion still finds the field focused. */
  focused: boolean
  /** An input method is putting a word together. */
  composing: boolean
}

export interface FieldKey extends KeyPress {
  shiftKey?: boolean
  ctrlKey?: boolean
  altKey?: boolean
  metaKey?: boolean
  repeat?: boolean
}

export interface MessageFieldHandle {
  /** Also takes the focus. Call it right after changing the text: it waits for that to be shown. */
  placeCaret(position: number): Promise<void>
  /** Gives up the focus at once. */
  release(): void
  /** No longer counts as focused or composing. A browser keeps its caret in the field, so typing can go on. */
  reset(): void
}

/** The properties of MessageField, shared by its web and its non-web form. */
export const messageFieldProps = {
  modelValue: { type: String, default: '' },
  minHeight: { type: Number, required: true },
  maxHeight: { type: Number, required: true },
  /** The accessible name. */
  label: String,
  placeholder: String,
  disabled: Boolean,
  /** Limits typing on the web. Elsewhere the field shows the shorter text that its owner keeps. */
  maxlength: Number,
  /** The ids of the open suggestion list and of its highlighted row. */
  controls: String,
  activeDescendant: String,
  /** The on-screen keyboard's Enter key reads "send" and raises `confirmed`. */
  confirmSends: Boolean,
  /** Outside the web: whether the platform pushes the page up for the keyboard. */
  adjustPosition: Boolean,
} as const

export const messageFieldEmits = {
  'update:modelValue': (text: string) => typeof text === 'string',
  state: (state: FieldState) => Boolean(state),
  /** On the web only. */
  keyPressed: (key: FieldKey) => Boolean(key),
  confirmed: () => true,
  /** Outside the web only, where a parent cannot watch its own size. */
  resized: () => true,
}

export function restingFieldState(text: string): FieldState {
  return { caret: text.length, selectionEmpty: true, focused: false, composing: false }
}

/** What stands in front of `text` in the field: a message that has been sent while the user typed on. */
export function wordsBefore(text: string, held: string): string {
  return text !== '' && held.endsWith(text) ? held.slice(0, held.length - text.length) : ''
}
