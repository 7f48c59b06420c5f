import { touchPoint, type GestureEvent } from './gestures'
import { notePress } from './strayPress'

/** For each touch of a screen. */
export function noteTouch(event: GestureEvent & { timeStamp: number }): void {
  const point = touchPoint(event)
  if (point) notePress({ ...point, at: event.timeStamp })
}
