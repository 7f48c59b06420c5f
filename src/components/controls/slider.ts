/** The properties and events of AppSlider, shared by its web and its non-web form. */
export const sliderProps = {
  value: { type: Number, required: true },
  min: { type: Number, default: 0 },
  max: { type: Number, default: 100 },
  step: { type: Number, default: 1 },
  /** The accessible name. */
  label: { type: String, required: true },
  disabled: Boolean,
} as const

export const sliderEmits = {
  /** On every move. */
  slide: (value: number) => Number.isFinite(value),
  /** Once, when the user lets go. */
  release: (value: number) => Number.isFinite(value),
}
