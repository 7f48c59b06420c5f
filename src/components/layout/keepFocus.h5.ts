/*
 * Records before a change whether a drawn, enabled control holds the focus; afterwards waits for
 * Vue's DOM update and moves the focus only if it was lost.
 */
import { nextTick } from 'vue'

const isDrawn = (element: Element) => element.getClientRects().length > 0

function hasFocusedControl(): boolean {
  const focused = document.activeElement
  return focused !== null && focused !== document.body && isDrawn(focused) && !focused.matches(':disabled')
}

export function keepFocus(): (...selectors: string[]) => Promise<void> {
  const hadFocus = hasFocusedControl()
  const usesKeyboard = hadFocus && document.activeElement?.matches(':focus-visible')

  return async (...selectors) => {
    if (!hadFocus) return
    await nextTick()
    if (hasFocusedControl()) return
    const candidates = selectors.flatMap(selector => [...document.querySelectorAll<HTMLElement>(selector)])
    // Scrolls to the new control only if the old one showed its focus as for keyboard use.
    candidates.find(isDrawn)?.focus({ preventScroll: !usesKeyboard })
  }
}
