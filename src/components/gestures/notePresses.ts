import { topPage } from '@/platform/routes/pageStack'
import { touchPoint, type GestureEvent } from './gestures'
import { forgetPresses, notePress } from './strayPress'

let touchedPage: unknown

/** For each touch of a screen. */
export function noteTouch(event: GestureEvent & { timeStamp: number }): void {
  const page = topPage()
  if (page !== touchedPage) forgetPresses()
  touchedPage = page
  const point = touchPoint(event)
  if (point) notePress({ ...point, at: event.timeStamp })
}
