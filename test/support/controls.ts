/** The kit's controls in a mounted component. Unit tests get their non-web form, which knows taps and not clicks. */
import type { DOMWrapper, VueWrapper } from '@vue/test-utils'

type Control = DOMWrapper<Element>

export const nameOf = (control: Control) => control.attributes('aria-label') ?? control.text()

export const isDisabled = (control: Control) => control.attributes('aria-disabled') === 'true'

export function controlsOf(view: Pick<VueWrapper, 'findAll'>) {
  /** By its label or its text. */
  function control(name: string): Control {
    const found = view.findAll('.app-button, .app-field__control').find(one => nameOf(one) === name)
    if (!found) throw new Error(`No control is named "${name}"`)
    return found
  }

  return {
    control,
    press: (name: string) => control(name).trigger('tap'),
    type: (name: string, value: string) => control(name).trigger('input', { detail: { value } }),
  }
}
