/**
 * For a change that may remove or hide the control that has the keyboard. Call it before the change, and the returned
 * function after it: when the focus has fallen to the page, it goes to the first of the selectors that is drawn.
 * Only the web has a keyboard focus: see the twin of this file.
 */
export function keepFocus(): (...selectors: string[]) => Promise<void> {
  return async () => undefined
}
