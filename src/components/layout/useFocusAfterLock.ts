import { watch } from 'vue'
import { keepFocus } from './keepFocus'

/** A control that is disabled for a while drops the keyboard focus. Afterwards it goes to the selector's element. */
export function useFocusAfterLock(isLocked: () => boolean, selector: string): void {
  let restoreFocus: ReturnType<typeof keepFocus> | undefined

  watch(isLocked, locked => {
    if (locked) restoreFocus = keepFocus()
    else void restoreFocus?.(selector)
  })
}
