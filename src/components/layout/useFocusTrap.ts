/**
 * Keeps the keyboard inside the element with this id while `active` answers a value, and gives the focus back after.
 * Whenever the value changes, the focus goes anew to the element marked `data-autofocus`, or else to the panel.
 *
 * Only the web has a keyboard focus to keep: see the twin of this file.
 */
export const useFocusTrap: (panelId: string, active: () => unknown) => void = () => {}
