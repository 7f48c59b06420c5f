interface TriggerState {
  disabled: boolean
  invalid: boolean
}

/** The classes of a trigger's box; trigger.css goes with them. */
export function triggerClasses({ disabled, invalid }: TriggerState, isOpen = false): string[] {
  const classes = ['app-field', 'app-field--outlined', 'trigger', disabled ? 'app-field--disabled' : 'trigger--usable']
  if (isOpen) classes.push('app-field--focused')
  if (invalid) classes.push('app-field--invalid')
  return classes
}
