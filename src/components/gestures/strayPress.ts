/** The second half of a double press must not reach what the first one has uncovered, or what has moved in. */
import { DOUBLE_PRESS_MS } from '@/platform/input/pressTime'

/** How far the halves of a double press lie apart at most. */
const DOUBLE_PRESS_PX = 24
/** A tap that comes this long after the last touch was made without one. */
const LONGEST_HOLD_MS = 10_000
/** As many as anyone makes within a double press. */
const KEPT_PRESSES = 8

interface Press {
  x: number
  y: number
  /** On the clock of the platform's events. */
  at: number
  /** Whether what was pressed can still be pressed there. */
  isUnchanged?(): boolean
}

interface NotedPress extends Press {
  takers: unknown[]
  /**
   * Whether it may be the first half of a double one. A press that nobody takes has changed nothing: it stopped a moving
   * list, scrolled or missed its button.
   */
  hasEffect?: boolean
  isSpent?: boolean
  tappedAt?: number
}

/** What an event tells of its press: a browser counts its clicks, the framework gives its place. */
export interface PressEvent {
  timeStamp: number
  detail?: number | object | null
}

/** The newest first. */
let presses: NotedPress[] = []

export function notePress(press: Press): void {
  presses = [{ ...press, takers: [] }, ...presses.slice(0, KEPT_PRESSES - 1)]
}

/** For a new page, whose events may count the time from another moment. */
export function forgetPresses(): void {
  presses = []
}

/** For a browser, which tells of each click, also on what doesn't ask. */
export function noteClick({ detail }: PressEvent): void {
  if (detail && presses[0]) presses[0].hasEffect = true
}

/** For a page that has moved under the finger. */
export function notePageMove(): void {
  for (const press of presses) press.hasEffect = true
}

/** For a long press: what lies under the finger now must not hear of its release. */
export function spendPress(): void {
  if (presses[0]) presses[0].isSpent = true
}

/** Keys and screen readers press without one. */
function hasPointer({ detail }: PressEvent): boolean {
  return typeof detail === 'object' ? detail !== null && 'x' in detail : Boolean(detail)
}

/**
 * Asked by whatever is pressed, at each press: whether it has to leave this one out. `taker` stands for it, and its own
 * presses may follow as quickly as they like.
 */
export function isStrayPress(taker: unknown, event: PressEvent): boolean {
  const { timeStamp } = event
  // The mini-program hands taps over late: the next touch may have been noted by now.
  const place = presses.findIndex(({ at }) => at <= timeStamp)
  const press = presses[place]
  if (!press || !hasPointer(event) || timeStamp - press.at > LONGEST_HOLD_MS) return false
  // One press makes one tap. Screen readers make others without any, and a page may report no touches.
  press.tappedAt ??= timeStamp
  if (press.tappedAt !== timeStamp) return false
  if (press.isSpent) return true
  press.takers.push(taker)
  press.hasEffect = true

  const before = presses.slice(place + 1).find(({ hasEffect }) => hasEffect)
  if (!before || press.at - before.at >= DOUBLE_PRESS_MS) return false
  if (Math.hypot(press.x - before.x, press.y - before.y) >= DOUBLE_PRESS_PX) return false
  if (before.takers.includes(taker) || before.isUnchanged?.()) return false
  // One that is left out does not count, or a button could stay dead for as long as it is pressed.
  press.hasEffect = false
  return true
}
