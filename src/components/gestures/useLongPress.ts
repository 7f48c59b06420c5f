import { onScopeDispose } from 'vue'
import type { MenuPoint } from '@/components/menu/hostedMenu'
import { touchPoint, type GestureEvent } from './gestures'
import { spendPress } from './strayPress'

const HOLD_MS = 1_000
const MAX_DRIFT_PX = 10

/** One finger resting on a row. The platforms' own long press fires too early for a list that is also scrolled. */
export function useLongPress<Row>(onHeld: (row: Row, point: MenuPoint) => void, holdMs = HOLD_MS) {
  let press: { origin: MenuPoint; timer: ReturnType<typeof setTimeout> } | null = null

  function cancel() {
    if (press) clearTimeout(press.timer)
    press = null
  }

  function start(row: Row, event: GestureEvent) {
    cancel()
    const origin = touchPoint(event)
    if (origin) press = { origin, timer: setTimeout(() => hold(row, origin), holdMs) }
  }

  /** A web view may follow a long press with a click on whatever lies under the finger now: the menu or its scrim. */
  function hold(row: Row, origin: MenuPoint) {
    spendPress()
    onHeld(row, origin)
  }

  function move(event: GestureEvent) {
    if (!press) return
    const point = touchPoint(event)
    if (!point || Math.hypot(point.x - press.origin.x, point.y - press.origin.y) > MAX_DRIFT_PX) cancel()
  }

  onScopeDispose(cancel)

  return { start, move, cancel }
}
