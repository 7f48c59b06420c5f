/** The longest double click of the usual systems. Nobody reads what has come up and answers it in less. */
export const DOUBLE_PRESS_MS = 500

/** The time of the press that is being handled, on the clock of the platform's events. */
let pressedAt: number | undefined

/** Outside the web nothing else tells which event is being handled, so what was pressed hands over its own. */
export function whilePressed(event: { timeStamp: number }, handle: () => void): void {
  pressedAt = event.timeStamp
  try {
    handle()
  } finally {
    pressedAt = undefined
  }
}

/** When the press that is being handled was made. A device that was busy drawing hands it over late. */
export function pressTime(): number {
  let delayMs = 0
  // #ifdef H5
  const event = typeof window === 'undefined' ? undefined : window.event
  // Old browsers count the time of events from another moment, which gives a negative delay.
  if (event) delayMs = Math.max(0, performance.now() - event.timeStamp)
  // #endif
  // #ifndef H5
  if (pressedAt !== undefined) return pressedAt
  // #endif
  return Date.now() - delayMs
}
