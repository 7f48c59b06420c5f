import { DOUBLE_PRESS_MS, pressTime } from '@/platform/input/pressTime'

/**
 * Keeps a double click from acting twice, as by starting two paid runs. Ask it at every press: it tells whether the press
 * only repeats the one before. Unlike `isStrayPress`, which every button asks, it also counts presses of the same control.
 */
export function createDoublePressFilter(now = pressTime) {
  let lastPressAt = -Infinity

  return function isRepeatedPress(): boolean {
    const pressedAt = now()
    const pause = pressedAt - lastPressAt
    lastPressAt = pressedAt
    // Rounded times can run back by a little, and the clock may have been set back by much.
    return Math.abs(pause) < DOUBLE_PRESS_MS
  }
}
