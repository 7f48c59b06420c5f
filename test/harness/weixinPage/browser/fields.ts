/*
 * Builds text fields and sliders from native controls placed inside their host elements. What the
 * user does is passed on through `tell`, and `update` carries the app's attributes to the control.
 * Input and text area extend the shared `createField` and call its `update` from their own.
 */
import { afterDrawing, appendNew, type BuiltIn, type Tell } from './builtIn'

const DEFAULT_LINE_HEIGHT_PX = 20

function createField(host: HTMLElement, tell: Tell, tag: 'input' | 'textarea'): BuiltIn & { control: HTMLElement } {
  const control = appendNew(host, tag)
  const send = (type: string) => tell(type, { value: control.value, cursor: control.selectionStart, height: 0 })
  for (const type of ['input', 'focus', 'blur']) control.addEventListener(type, () => send(type))

  return {
    control,
    isLeaf: true,
    update(given, changed) {
      // Written only on a change, since any other redraw would put the old value over what the
      // user has typed meanwhile.
      if (changed('value')) control.value = String(given.value ?? '')
      control.placeholder = String(given.placeholder ?? '')
      control.disabled = Boolean(given.disabled)
      // Picks the colour out of the style text: `color: #999; font-size: 14px` gives `#999`.
      const color = /color:\s*([^;]+)/.exec(String(given['placeholder-style']))?.[1]
      control.style.setProperty('--placeholder', color ?? '')
      control.ariaLabel = String(given['aria-label'] ?? '')
      // The label moves to the control, so that a search by label does not meet it twice.
      host.removeAttribute('aria-label')
      // Waits until drawing is finished, and acts on a change alone, so later redraws do not pull
      // the focus back.
      if (changed('focus') && given.focus) afterDrawing(() => control.focus({ preventScroll: true }))
    },
  }
}

export function createInput(host: HTMLElement, tell: Tell): BuiltIn {
  const field = createField(host, tell, 'input')
  const control = field.control as HTMLInputElement
  control.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter') tell('confirm', { value: control.value })
  })
  return {
    ...field,
    update(given, changed) {
      control.type = given.password ? 'password' : 'text'
      field.update!(given, changed)
    },
  }
}

export function createTextArea(host: HTMLElement, tell: Tell): BuiltIn {
  const field = createField(host, tell, 'textarea')
  const { control } = field
  let lastHeight = 0

  /** WeChat tells the height of the text, by which fields grow. */
  function countLines() {
    // Without a width there is no layout to measure.
    if (control.clientWidth === 0) return
    // `scrollHeight` is never less than the visible height, so the field must collapse for a
    // moment or it could not report that text got shorter.
    control.style.height = '0'
    const height = control.scrollHeight
    control.style.height = ''
    // Also ends the circle in which the app answers "linechange" with a redraw, which measures
    // again.
    if (height === lastHeight) return
    lastHeight = height
    // A line height of `normal` parses to NaN and falls back to 20, so a height of 60 counts as 3
    // lines.
    const lineHeight = parseFloat(getComputedStyle(control).lineHeight) || DEFAULT_LINE_HEIGHT_PX
    tell('linechange', { height, lineHeight, lineCount: Math.round(height / lineHeight) })
  }

  control.addEventListener('input', countLines)
  return {
    ...field,
    update(given, changed) {
      field.update!(given, changed)
      afterDrawing(countLines)
    },
  }
}

export function createSlider(host: HTMLElement, tell: Tell): BuiltIn {
  const control = appendNew(host, 'input')
  control.type = 'range'
  // The browser fires "change" when the user lets go, not during the drag.
  control.addEventListener('change', () => tell('change', { value: Number(control.value) }))
  return {
    isLeaf: true,
    update({ min, max, step, value, 'aria-label': label }) {
      // The order matters: a range input clamps its value to the limits it has at that moment, so
      // 150 set before a `max` of 200 would end at the default 100.
      Object.assign(control, { min, max, step, value, ariaLabel: label })
      host.removeAttribute('aria-label')
    },
  }
}
