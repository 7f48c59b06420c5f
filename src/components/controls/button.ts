import type { ExtractPropTypes, PropType } from 'vue'

/** "plain" brings behaviour only: no size, ground or hover, for rows and tabs that their parent draws. */
type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'danger' | 'plain'
type ButtonSize = 'sm' | 'md' | 'lg'

/** An ARIA state is left out while it is not given: "false" would announce a toggle where there is none. */
const optionalState = { type: Boolean, default: undefined }

/** The properties of AppButton, shared by its web and its non-web form. */
export const buttonProps = {
  variant: { type: String as PropType<ButtonVariant>, default: 'secondary' },
  size: { type: String as PropType<ButtonSize>, default: 'md' },
  /** A square around one icon. Give it a `label`. */
  iconOnly: Boolean,
  /** As wide as its parent. */
  block: Boolean,
  disabled: Boolean,
  /** The accessible name, where the content does not say it. */
  label: String,
  /** The tooltip on the web. */
  title: String,
  /** In place of "button": "tab", "menuitem", "option", "radio", "checkbox", "switch", "link". */
  role: String,
  expanded: optionalState,
  pressed: optionalState,
  selected: optionalState,
  checked: optionalState,
  /** Marks the entry of a navigation that is shown now. */
  current: Boolean,
  haspopup: String as PropType<'menu' | 'listbox' | 'dialog'>,
  /** The id of the element that the button has opened. */
  controls: String,
  /**
   * A name for buttons that may be pressed in quick succession, although each press moves the next one under the finger
   * or takes the button away until it is needed again.
   */
  series: String,
} as const

export function buttonClasses(props: ExtractPropTypes<typeof buttonProps>): string[] {
  const classes = ['app-button', `app-button--${props.variant}`]
  if (props.block) classes.push('app-button--block')
  if (props.disabled) classes.push('app-button--disabled')
  if (props.variant === 'plain') return classes

  const isQuiet = props.variant === 'secondary' || props.variant === 'ghost'
  const isOn = props.pressed || props.selected || props.checked || props.current
  classes.push(`app-button--${props.size}`)
  if (props.iconOnly) classes.push('app-button--icon-only')
  if (isQuiet && isOn) classes.push('app-button--on')
  if (!props.disabled) classes.push('app-button--responsive')
  return classes
}
