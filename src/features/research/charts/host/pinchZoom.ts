/*
 * Turns the changing distance between two fingers into a zoom window, in percent, that is
 * dispatched to the chart. A gesture's state lives in one `pinch` object: `start` records the
 * distance and the window, `move` derives a pending window from them and sends it when the
 * throttle allows. `end` sends what is still pending, while `cancel` drops it.
 */
import { attempt } from '@/utils/attempt'
import { clamp } from '@/utils/values'
import { zoomEntries, type Chart } from '../chartOption'

export type Touches = ArrayLike<{ clientX?: number; clientY?: number; pageX?: number; pageY?: number }>

export type PinchZoom = ReturnType<typeof createPinchZoom>

interface ZoomWindow {
  start: number
  end: number
}

interface Pinch {
  chart: Chart
  startDistance: number
  startWindow: ZoomWindow
  sentAt: number
  sent?: ZoomWindow
  pending?: ZoomWindow
}

/** Each zoom redraws the whole chart; fingers report more often than a phone can do that. */
const THROTTLE_MS = 40
const MIN_SPAN_PERCENT = 5

function fingerDistance(touches: Touches): number {
  if (touches.length < 2) return 0
  const [first, second] = [touches[0], touches[1]].map(touch => ({
    x: touch.clientX ?? touch.pageX ?? 0,
    y: touch.clientY ?? touch.pageY ?? 0,
  }))
  return Math.hypot(first.x - second.x, first.y - second.y)
}

/**
 * `distance` must be above zero, which `move` ensures. Each result derives from the window at the
 * start, so rounding does not add up. With 20 to 60 and fingers going from 100 to 200 px, the span
 * halves to 20 around the centre 40: 30 to 50. At an edge the window shifts instead: 0 to 40 with
 * half the distance becomes 0 to 80.
 */
function pinchedWindow({ startWindow, startDistance }: Pinch, distance: number): ZoomWindow {
  const span = clamp(((startWindow.end - startWindow.start) * startDistance) / distance, MIN_SPAN_PERCENT, 100)
  const start = clamp((startWindow.start + startWindow.end - span) / 2, 0, 100 - span)
  const toTenth = (percent: number) => Math.round(percent * 10) / 10
  return { start: toTenth(start), end: toTenth(start + span) }
}

function sendPending(pinch: Pinch) {
  const { pending, sent } = pinch
  pinch.pending = undefined
  // A window equal to the last one sent would cost a redraw and change nothing.
  if (!pending || (pending.start === sent?.start && pending.end === sent.end)) return
  pinch.sent = pending
  attempt(() => pinch.chart.dispatchAction({ type: 'dataZoom', ...pending }))
}

/**
 * Zooms in proportion to the distance of two fingers; the library's own pinch takes a fixed step for every event.
 * `start` and `move` answer whether the touches belong to a pinch and must be kept from the library.
 */
export function createPinchZoom(zoomableChart: () => Chart | null) {
  let pinch: Pinch | null = null

  function start(touches: Touches): boolean {
    pinch = null
    const chart = zoomableChart()
    const startDistance = fingerDistance(touches)
    const zoom = chart && startDistance > 0 ? attempt(() => zoomEntries(chart)[0]) : undefined
    if (!chart || !zoom) return false

    const { start = 0, end = 100 } = zoom
    if (!Number.isFinite(end - start) || end <= start) return false
    // With `sentAt` at 0 the first move is sent without waiting for the throttle.
    pinch = { chart, startDistance, startWindow: { start, end }, sentAt: 0 }
    attempt(() => chart.dispatchAction({ type: 'hideTip' }))
    return true
  }

  function move(touches: Touches): boolean {
    const distance = fingerDistance(touches)
    if (!pinch || distance === 0) return false
    pinch.pending = pinchedWindow(pinch, distance)
    if (Date.now() - pinch.sentAt >= THROTTLE_MS) {
      pinch.sentAt = Date.now()
      sendPending(pinch)
    }
    return true
  }

  function cancel() {
    pinch = null
  }

  function end() {
    if (pinch) sendPending(pinch)
    cancel()
  }

  return { start, move, end, cancel }
}
