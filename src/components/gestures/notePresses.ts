import { onKeyboardHeightChange } from '@/platform/input/keyboard'
import { topPage } from '@/platform/routes/pageStack'
import { touchPoint, type GestureEvent } from './gestures'
import { forgetPresses, notePageMove, notePress } from './strayPress'

let touchedPage: unknown

// A double tap on a word of a text field brings it up, and moves a button of the same form under the finger.
onKeyboardHeightChange(notePageMove)

/** For each touch of a screen. */
export function noteTouch(event: GestureEvent & { timeStamp: number }): void {
  const page = topPage()
  if (page !== touchedPage) forgetPresses()
  touchedPage = page
  const point = touchPoint(event)
  if (point) notePress({ ...point, at: event.timeStamp })
}
