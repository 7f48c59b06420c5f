/** When the press that is being handled was made. A browser that was busy drawing hands it over late. */
export function pressTime(): number {
  let delayMs = 0
  // #ifdef H5
  const event = typeof window === 'undefined' ? undefined : window.event
  // Old browsers count the time of events from another moment, which gives a negative delay.
  if (event) delayMs = Math.max(0, performance.now() - event.timeStamp)
  // #endif
  return Date.now() - delayMs
}
