import { DOUBLE_PRESS_MS, pressTime } from '@/platform/input/pressTime'

/**
 * Keeps a double click on one control from also pressing what comes up in its place. Ask it at every press of either:
 * it tells whether the press only repeats the one before.
 */
export function createDoublePressFilter(now = pressTime) {
  let lastPressAt = -Infinity

  return function isRepeatedPress(): boolean {
    const pressedAt = now()
    const pause = pressedAt - lastPressAt
    lastPressAt = pressedAt
    // The clock may have been set back.
    return pause >= 0 && pause < DOUBLE_PRESS_MS
  }
}
