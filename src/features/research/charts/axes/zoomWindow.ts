import { clamp } from '@/utils/values'
import { allDatesValid, dateRuns, distinctDateCount } from './dateLabels'

/** In percent of the whole axis. */
export type ZoomWindow = readonly [start: number, end: number]

/** Percentages that were worked out from indexes must lead back to the same indexes. */
const ROUNDING_SLACK = 1e-9

export function clampZoomWindow([start, end]: ZoomWindow): ZoomWindow {
  const from = Number.isFinite(start) ? clamp(start, 0, 100) : 0
  const to = Number.isFinite(end) ? clamp(end, 0, 100) : 100
  return from > to ? [to, from] : [from, to]
}

/** The first and the last index inside the window. The first is the greater when none lies inside. */
export function indexesInWindow(zoom: ZoomWindow, maxIndex: number): [first: number, last: number] {
  const [start, end] = clampZoomWindow(zoom).map(percent => (percent / 100) * maxIndex)
  return [Math.max(0, Math.ceil(start - ROUNDING_SLACK)), Math.floor(end + ROUNDING_SLACK)]
}

/** The indexes on both sides of the change of date that is nearest to `center`. */
function nearestDateChange(labels: readonly unknown[], center: number): [before: number, after: number] {
  const runs = dateRuns(labels)
  const at = runs.findIndex(run => run.lastIndex >= center)
  const [earlier, own, later] = [runs[at - 1], runs[at], runs[at + 1]]
  const isEarlierNearer = earlier && (!later || center - earlier.lastIndex <= later.firstIndex - center)
  return isEarlierNearer ? [earlier.lastIndex, own.firstIndex] : [own.lastIndex, later.firstIndex]
}

/** Widens a window that shows fewer than two points, or on a date axis fewer than two dates. */
export function snapZoomRange(wanted: ZoomWindow, labels: readonly unknown[], isDated: boolean): ZoomWindow {
  const maxIndex = labels.length - 1
  const isByDates = isDated && allDatesValid(labels)
  const spansTwo = (shown: readonly unknown[]) => (isByDates ? distinctDateCount(shown) : shown.length) >= 2

  const zoom = clampZoomWindow(wanted)
  const [first, last] = indexesInWindow(zoom, maxIndex)
  if (spansTwo(labels.slice(first, last + 1))) return zoom
  if (!spansTwo(labels)) return [0, 100]

  const center = Math.round(((zoom[0] + zoom[1]) / 200) * maxIndex)
  const left = Math.min(center, maxIndex - 1)
  const [from, to] = isByDates ? nearestDateChange(labels, center) : [left, left + 1]
  return [(from / maxIndex) * 100, (to / maxIndex) * 100]
}
