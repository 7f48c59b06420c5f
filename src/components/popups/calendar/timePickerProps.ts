/** The properties of TimePicker, shared by its web and its non-web form. */
export const timePickerProps = {
  /** A valid time, or the empty text. */
  time: { type: String, required: true },
  label: { type: String, required: true },
  disabled: Boolean,
  invalid: Boolean,
} as const
