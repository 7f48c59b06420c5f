/** What the value axes must span so that everything inside a zoom window stays in the picture. */

export type Extent = [low: number, high: number]

export interface ExtentPoint {
  x: number
  y: number | null
  /** No line leads to this point. */
  breakBefore?: boolean
}

export interface ExtentSeries {
  axisIndex: number
  kind: 'line' | 'bar' | 'scatter'
  visible?: boolean
  smooth?: boolean
  points: readonly ExtentPoint[]
}

type DrawnPoint = ExtentPoint & { y: number }

/** Room for the width of a line and for markers, as a share of the span. */
const MARGIN = 0.05
/** A single value is shown with this share of itself above and below. */
const FLAT_MARGIN = 0.01
/** Of a number worked out in binary. Those after them may differ where two amounts are equal in truth. */
const SOUND_DIGITS = 12

const isDrawn = (point?: ExtentPoint): point is DrawnPoint => Number.isFinite(point?.x) && Number.isFinite(point?.y)

/** A line that enters the window from outside is seen there too. */
function segmentValues(from: DrawnPoint, to: DrawnPoint, [low, high]: Extent, isSmooth?: boolean): number[] {
  const left = Math.max(low, from.x)
  const right = Math.min(high, to.x)
  if (to.breakBefore || to.x <= from.x || left > right) return []
  // A curve may run anywhere between its two ends.
  if (isSmooth && left < right) return [from.y, to.y]
  return [left, right].map(x => from.y + ((to.y - from.y) * (x - from.x)) / (to.x - from.x))
}

function visibleValues({ kind, smooth, points }: ExtentSeries, range: Extent): number[] {
  const values: number[] = []
  points.forEach((point, index) => {
    if (!isDrawn(point)) return
    if (point.x >= range[0] && point.x <= range[1]) values.push(point.y)
    const previous = points[index - 1]
    if (kind === 'line' && isDrawn(previous)) values.push(...segmentValues(previous, point, range, smooth))
  })
  if (kind === 'bar' && values.length > 0) values.push(0)
  return values
}

/** Whether the two values differ by no more than binary rounding. */
export function isFlat(low: number, high: number): boolean {
  return high - low <= 10 ** -SOUND_DIGITS * Math.max(1, Math.abs(low), Math.abs(high))
}

function extentWithMargin(values: number[]): Extent | null {
  if (values.length === 0) return null
  const low = values.reduce((lowest, value) => Math.min(lowest, value))
  const high = values.reduce((highest, value) => Math.max(highest, value))
  if (isFlat(low, high)) {
    const value = low === high ? low : Number(low.toPrecision(SOUND_DIGITS))
    const reach = isFlat(0, Math.abs(value)) ? 1 : Math.abs(value) * FLAT_MARGIN
    return [value - reach, value + reach]
  }
  // Bars stand on the axis line, so an end at zero stays there.
  const margin = (high - low) * MARGIN
  return [low === 0 ? 0 : low - margin, high === 0 ? 0 : high + margin]
}

/** One entry for each axis: null when nothing of it lies between the two x values of `range`. */
export function visibleAxisExtents(
  series: readonly ExtentSeries[],
  range: readonly [number, number],
  axisCount: number,
): (Extent | null)[] {
  const ordered: Extent = [Math.min(...range), Math.max(...range)]
  const shown = range.every(Number.isFinite) ? series.filter(each => each.visible !== false) : []
  return Array.from({ length: axisCount }, (_, axisIndex) =>
    extentWithMargin(shown.flatMap(each => (each.axisIndex === axisIndex ? visibleValues(each, ordered) : []))),
  )
}
