import { pressTime } from '@/platform/input/pressTime'

/** The longest double click of the usual systems. Nobody reads what has come up and answers it in less. */
const DOUBLE_PRESS_MS = 500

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
