/** Outside the web an element hears only of what touches itself, so the screen reports each touch to all who ask. */
import { onBeforeUnmount } from 'vue'
import type { GestureEvent } from './gestures'
import { noteTouch } from './notePresses'

const listeners = new Set<() => void>()

/** For `touchstart` on the root of a screen. Events climb, so whoever was touched has noted it by now. */
export function reportTouch(event: GestureEvent & { timeStamp: number }): void {
  noteTouch(event)
  for (const listener of [...listeners]) listener()
}

/** Calls `leave` for each touch of the screen beside the caller, whose own touches go to the returned `noteTouch`. */
export function usePressElsewhere(leave: () => void) {
  let isOwnTouch = false

  function followTouch() {
    if (!isOwnTouch) leave()
    isOwnTouch = false
  }

  listeners.add(followTouch)
  onBeforeUnmount(() => void listeners.delete(followTouch))

  return { noteTouch: () => void (isOwnTouch = true) }
}
