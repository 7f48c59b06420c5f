import type { ExtractPropTypes, PropType } from 'vue'
import type { ColorTheme } from '@/components/colors/themeTokens'

export type FieldKeyboard = 'text' | 'numeric' | 'decimal' | 'tel'

/**
 * The properties of AppTextField, shared by its web and its non-web form.
 *
 * The field always ends up showing `modelValue`: an owner that stores less than what was typed (digits only, say)
 * sees that written back, even when its value did not change.
 */
export const textFieldProps = {
  modelValue: { type: String, default: '' },
  /** "plain" has no box, for a parent that draws its own and shows the focus on it. */
  variant: { type: String as PropType<'outlined' | 'plain'>, default: 'outlined' },
  /** Only for a field on a ground that keeps its theme whatever the app's is. */
  theme: String as PropType<ColorTheme>,
  /** The accessible name. */
  label: String,
  placeholder: String,
  /** Enter breaks the line instead of confirming. The parent sets the height. */
  multiline: Boolean,
  password: Boolean,
  keyboard: { type: String as PropType<FieldKeyboard>, default: 'text' },
  /** What the on-screen keyboard writes on its Enter key. */
  confirmType: { type: String as PropType<'done' | 'go' | 'next' | 'search' | 'send'>, default: 'done' },
  /** Limits typing only: a longer `modelValue` is shown whole. */
  maxlength: Number,
  /** A hint for the browser's password manager: "tel", "current-password", "one-time-code". */
  autocomplete: { type: String, default: 'off' },
  /** Takes the focus when it appears. */
  autofocus: Boolean,
  disabled: Boolean,
  invalid: Boolean,
  /** The id of the element that holds the field's hint or error. */
  describedBy: String,
  /** For a field that filters a list: the ids of the list and of its highlighted entry. */
  controls: String,
  activeDescendant: String,
  /** Outside the web: whether the platform pushes the page up when the keyboard would cover the field. */
  adjustPosition: { type: Boolean, default: true },
  /** Outside the web: the room between the caret and the keyboard, in px. */
  cursorSpacing: { type: Number, default: 24 },
} as const

/** Not "focus", "blur" and "confirm": listeners of those names would be handed the platform's own events. */
export const textFieldEmits = {
  'update:modelValue': (text: string) => typeof text === 'string',
  focused: () => true,
  blurred: () => true,
  /** Not in the mini-program: an input method has begun or ended a word. */
  composing: (isComposing: boolean) => typeof isComposing === 'boolean',
  confirmed: (text: string) => typeof text === 'string',
}

export function textFieldClasses(props: ExtractPropTypes<typeof textFieldProps>, isFocused: boolean): string[] {
  const classes = ['app-field', `app-field--${props.variant}`]
  if (props.multiline) classes.push('app-field--multiline')
  if (isFocused) classes.push('app-field--focused')
  if (props.invalid) classes.push('app-field--invalid')
  if (props.disabled) classes.push('app-field--disabled')
  return classes
}
