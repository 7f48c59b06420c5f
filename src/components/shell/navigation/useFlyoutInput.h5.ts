import { nextTick, onBeforeUnmount, onMounted, watch } from 'vue'
import { FLYOUT_BUTTON_ID, FLYOUT_ID, type HistoryFlyout } from './useHistoryFlyout'

const BUTTON = `#${FLYOUT_BUTTON_ID}`
const PANEL = `#${FLYOUT_ID}`
const BUTTON_OR_PANEL = `${BUTTON}, ${PANEL}`
/** A session's menu and its dialogs stand elsewhere in the page, yet the user is still at work in the flyout. */
const RAISED_FROM_PANEL = '[role="menu"], [aria-modal="true"]'

function isIn(selector: string, target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(selector) !== null
}

function focus(selector: string) {
  document.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true })
}

// Listens on the document, because the framework's elements hand on events without pointer type and target.
export function useFlyoutInput(flyout: HistoryFlyout): { enter(): void } {
  const listening = new AbortController()
  /** The next focus on the button is not the user's doing, and must not open what they have just closed. */
  let isFocusReturning = false

  async function enter() {
    flyout.open()
    await nextTick()
    focus(PANEL)
  }

  /** A finger does not hover: it "leaves" as soon as it is lifted. */
  function crossesEdge(event: PointerEvent): boolean {
    if (event.pointerType === 'touch') return false
    return isIn(BUTTON_OR_PANEL, event.target) && !isIn(BUTTON_OR_PANEL, event.relatedTarget)
  }

  function onPointerOver(event: PointerEvent) {
    if (crossesEdge(event)) flyout.open()
  }

  function onPointerOut(event: PointerEvent) {
    if (crossesEdge(event)) flyout.closeSoon()
  }

  function onFocusIn(event: FocusEvent) {
    if (isIn(BUTTON, event.target) && !isFocusReturning) flyout.open()
    isFocusReturning = false
  }

  function onFocusOut({ target, relatedTarget }: FocusEvent) {
    if (!isIn(BUTTON_OR_PANEL, target)) return
    // The window itself lost the focus, and will hand it back.
    if (document.activeElement === target) isFocusReturning = true
    else if (relatedTarget && !isIn(`${BUTTON_OR_PANEL}, ${RAISED_FROM_PANEL}`, relatedTarget)) flyout.close()
  }

  function onKeyDown(event: KeyboardEvent) {
    if ((event.key === 'ArrowRight' || event.key === 'ArrowDown') && isIn(BUTTON, event.target)) {
      event.preventDefault()
      void enter()
    }
  }

  watch(flyout.isOpen, isOpen => {
    if (isOpen || !isIn(PANEL, document.activeElement)) return
    isFocusReturning = true
    focus(BUTTON)
  })

  onMounted(() => {
    const options = { signal: listening.signal }
    document.addEventListener('pointerover', onPointerOver, options)
    document.addEventListener('pointerout', onPointerOut, options)
    document.addEventListener('focusin', onFocusIn, options)
    document.addEventListener('focusout', onFocusOut, options)
    document.addEventListener('keydown', onKeyDown, options)
  })
  onBeforeUnmount(() => listening.abort())

  return { enter }
}
