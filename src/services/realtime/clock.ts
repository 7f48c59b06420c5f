/**
 * Puts the current time and one-shot, cancellable timers behind an interface, so a caller can be
 * given another clock.
 */
export type CancelTimer = () => void

export interface Clock {
  /** Milliseconds. */
  now(): number
  after(delayMs: number, action: () => void): CancelTimer
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(delayMs, action) {
    const timer = setTimeout(action, delayMs)
    return () => clearTimeout(timer)
  },
}
