/*
 * Holds the focus in an open panel by catching Tab at its ends and pulling back a focus that lands
 * outside. Open panels share one list of ids, and the listeners of each act only while its id is
 * last there, so stacked panels do not fight over the focus. Closing or unmounting takes the id
 * and the listeners away before the opener gets the focus back.
 */
import { nextTick, onBeforeUnmount, watch } from 'vue'

const TAB_STOPS = 'button:not(:disabled), input:not(:disabled), textarea:not(:disabled), a[href], [tabindex="0"]'

const isReachable = (element: HTMLElement) => element.tabIndex >= 0 && element.getClientRects().length > 0

/** A dialog may open over another panel that holds the keyboard; only the newest does so then. */
const openPanelIds: string[] = []

export function useFocusTrap(panelId: string, active: () => unknown): void {
  let opener: HTMLElement | null = null

  const topPanel = () => (openPanelIds[openPanelIds.length - 1] === panelId ? document.getElementById(panelId) : null)

  function focusPanel() {
    const panel = topPanel()
    if (!panel) return
    // With -1 a script can focus the panel itself, yet Tab does not stop at it.
    panel.tabIndex = -1
    const marked = panel.querySelector<HTMLElement>('[data-autofocus="true"]')
    const target = marked?.querySelector<HTMLElement>(TAB_STOPS) ?? marked ?? panel
    target.focus({ preventScroll: true })
    if (target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement) target.select()
  }

  function wrapTab(event: KeyboardEvent) {
    const panel = topPanel()
    if (event.key !== 'Tab' || !panel) return
    const stops = [...panel.querySelectorAll<HTMLElement>(TAB_STOPS)].filter(isReachable)
    const [entry, exit] = event.shiftKey ? [stops[stops.length - 1], stops[0]] : [stops[0], stops[stops.length - 1]]
    const focused = document.activeElement
    // Between the ends the browser moves the focus itself. With stops A, B and C, Tab on C goes to
    // A, and Shift+Tab on A goes to C.
    if (focused !== exit && focused !== panel && panel.contains(focused)) return
    event.preventDefault()
    entry?.focus()
  }

  function pullFocusBack(event: FocusEvent) {
    if (!topPanel()?.contains(event.target as Node)) focusPanel()
  }

  function hold() {
    // When the value changes while the panel is open, the first opener must be kept: by now the
    // focus is probably inside the panel.
    if (!openPanelIds.includes(panelId)) {
      openPanelIds.push(panelId)
      opener = document.activeElement as HTMLElement | null
      document.addEventListener('keydown', wrapTab, true)
      document.addEventListener('focusin', pullFocusBack)
    }
    void nextTick(focusPanel)
  }

  function release() {
    if (!openPanelIds.includes(panelId)) return
    openPanelIds.splice(openPanelIds.indexOf(panelId), 1)
    document.removeEventListener('keydown', wrapTab, true)
    document.removeEventListener('focusin', pullFocusBack)
    opener?.focus({ preventScroll: true })
    opener = null
  }

  // Before the panel is drawn, while the focus is still on whatever opened it.
  watch(active, isActive => (isActive ? hold() : release()), { immediate: true })
  onBeforeUnmount(release)
}
