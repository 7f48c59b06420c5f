import { onScopeDispose, withModifiers } from 'vue'
import type { MenuPoint } from '@/components/menu/hostedMenu'
import { touchPoint, type GestureEvent } from './gestures'

const HOLD_MS = 1_000
const MAX_DRIFT_PX = 10

/**
 * A web view would follow a long press with a click on whatever lies under the finger now: the menu or its scrim.
 * The native app can prevent that only by a modifier and takes one listener for an event on each element:
 * so this `touchend` listener comes and goes with the menu, and sits on the row's buttons.
 */
export const preventClick = withModifiers(() => {}, ['prevent'])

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
    if (origin) press = { origin, timer: setTimeout(() => onHeld(row, origin), holdMs) }
  }

  function move(event: GestureEvent) {
    if (!press) return
    const point = touchPoint(event)
    if (!point || Math.hypot(point.x - press.origin.x, point.y - press.origin.y) > MAX_DRIFT_PX) cancel()
  }

  onScopeDispose(cancel)

  return { start, move, cancel }
}
