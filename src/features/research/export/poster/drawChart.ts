/*
 * Draws the chart card: grid with axis labels, dates, curves, trade markers and legend. One value
 * range, taken from the curves and markers together, is passed to everything placed by value, so
 * grid, lines and markers share a scale. Horizontal places arrive as positions from 0 to 1 and
 * become pixels inside the plot. Long series and marker lists are thinned to a fixed number of
 * indices before drawing. Later drawing covers earlier drawing, so the card goes first.
 */
import type { Pen } from '@/platform/pictures/pen'
import { clamp } from '@/utils/values'
import { decimalsFor } from '../../charts/axes/axisLabels'
import type { TradedSide } from '../../charts/equity/tradeDays'
import { withoutTrailingZeros } from '../../results/format/numberText'
import { DATE_ONLY, withDateDashes } from '../../results/format/researchTime'
import { rangeOf, type NumberRange } from '../numberRange'
import { fillDot, fillRoundRect, fillTriangle, strokePath, type Point } from './canvasShapes'
import { drawCanvasText, ellipsizeCanvasText, measureCanvasText } from './canvasText'
import type { SharePosterModel } from './posterModel'
import type { SharePosterPalette } from './posterPalette'
import type { ShareSeries } from './shareCharts'

const Plot = { left: 126, top: 239, right: 732, bottom: 403 }
const Legend = { left: 60, top: 436, right: 776, rowHeight: 19, size: 12 }
const GRID_STEPS = 4
const DATE_LABELS = 5
const MARKER_WIDTH = 10
const CROWDED_MARKER_SCALE = 0.7
/** Outside the web every call travels to the view, so their number must not grow with the backtest. */
const MAX_POINTS = 240

/** Evenly spread, the first and the last among them. */
function sampleIndices(count: number, maximum = MAX_POINTS): number[] {
  const length = Math.min(count, maximum)
  // With 7 dates and at most 5 labels the indices are 0, 2, 3, 5 and 6. The lower bound of 1
  // avoids 0 / 0 for a single item.
  return Array.from({ length }, (_, step) => Math.round((step * (count - 1)) / Math.max(1, length - 1)))
}

/**
 * Without a position of its own a point is spaced evenly by index, and a lone point sits in the
 * middle.
 */
function positionAt(positions: number[] | undefined, index: number, count: number): number {
  return positions?.[index] ?? (count <= 1 ? 0.5 : index / (count - 1))
}

const xOf = (position: number) => Plot.left + position * (Plot.right - Plot.left)
/**
 * Larger values lie higher, at a smaller y. The range must have a height, which the margin in
 * valueRange gives it.
 */
const yOf = (value: number, { min, max }: NumberRange) =>
  Plot.top + ((max - value) / (max - min)) * (Plot.bottom - Plot.top)

function valueRange({ series, markers = [] }: SharePosterModel): NumberRange {
  const values = [...series.flatMap(line => line.values), ...markers.map(marker => marker.value)]
  const { min, max } = rangeOf(values) ?? { min: 0, max: 1 }
  // Values from 100 to 110 give 99.4 to 110.6. A flat line at 100 gives 92 to 108, and one at 0
  // gives -1 to 1.
  const margin = min === max ? Math.max(0.08 * Math.abs(min), 1) : 0.06 * (max - min)
  return { min: min - margin, max: max + margin }
}

function axisText(value: number, decimals: number, unit = ''): string {
  // Rounding -0.3 to no decimals gives -0, which is written as 0.
  return withoutTrailingZeros(value.toFixed(decimals)).replace(/^-0$/, '0') + unit
}

function dateText(date: string, kind: SharePosterModel['kind']): string {
  const day = withDateDashes(date).slice(0, 10)
  if (!DATE_ONLY.test(day)) return day
  return kind === 'factor' ? day.replace(/-/g, '/') : day.slice(5)
}

function drawGrid(pen: Pen, model: SharePosterModel, range: NumberRange, palette: SharePosterPalette): void {
  const rule = (from: Point, to: Point, color: string) => strokePath(pen, [from, to], color)
  const label = { color: palette.muted, baseline: 'middle' } as const
  const step = (range.max - range.min) / GRID_STEPS
  // Returns have their own spacing and so their own decimals: a step of 2.8 is 2.8% of an initial
  // value of 100, but 0.28% of 1000.
  const returnStep = model.initialValue ? (100 * step) / Math.abs(model.initialValue) : 0
  for (let row = 0; row <= GRID_STEPS; row++) {
    const value = range.max - (row / GRID_STEPS) * (range.max - range.min)
    const y = Plot.top + (row / GRID_STEPS) * (Plot.bottom - Plot.top)
    rule([Plot.left, y], [Plot.right, y], palette.grid)
    const valueText = axisText(value, decimalsFor(step, 2), model.chartUnit)
    drawCanvasText(pen, valueText, Plot.left - 10, y, { ...label, size: 11, align: 'right', maxWidth: 68 })
    // A missing or zero initial value gives no return to compute, so the right column stays empty.
    if (!model.initialValue) continue
    const returnText = axisText(100 * (value / model.initialValue - 1), decimalsFor(returnStep), '%')
    drawCanvasText(pen, returnText, Plot.right + 10, y, { ...label, size: 10, maxWidth: 52 })
  }
  rule([Plot.left, Plot.top], [Plot.left, Plot.bottom], palette.border)
  rule([Plot.left, Plot.bottom], [Plot.right, Plot.bottom], palette.border)
}

function drawDates(pen: Pen, { kind, dates, positions }: SharePosterModel, color: string): void {
  for (const index of sampleIndices(dates.length, DATE_LABELS)) {
    const position = positionAt(positions, index, dates.length)
    // Labels near an edge are anchored at their position and run inwards, so they do not hang over
    // the side of the plot.
    const align = position < 0.06 ? 'left' : position > 0.94 ? 'right' : 'center'
    drawCanvasText(pen, dateText(dates[index], kind), xOf(position), 414, { size: 11, color, align, maxWidth: 90 })
  }
}

/** A gap among the points that the sampling skips still breaks the line. */
function segmentsOf({ values, positions }: ShareSeries, range: NumberRange): Point[][] {
  const segments: Point[][] = [[]]
  let previous = 0
  for (const index of sampleIndices(values.length)) {
    const value = values[index]
    // The slice starts at the previous sample and stops before this one. With samples at 497 and
    // 502, a null at 501 starts a new segment, and so does one on the previous sample itself.
    if (values.slice(previous, index).includes(null)) segments.push([])
    previous = index
    if (value === null) continue
    segments[segments.length - 1].push([xOf(positionAt(positions, index, values.length)), yOf(value, range)])
  }
  // A leading null or several breaks in a row leave empty segments, and strokePath needs a point.
  return segments.filter(points => points.length > 0)
}

function drawSeries(pen: Pen, series: ShareSeries, range: NumberRange): void {
  pen.setLineCap('round')
  pen.setLineJoin('round')
  for (const points of segmentsOf(series, range)) {
    // A path with one point has no length to stroke, so the point is shown as a dot.
    if (points.length === 1) fillDot(pen, points[0], 2.5, series.color)
    else strokePath(pen, points, series.color, 2.2)
  }
}

function drawTradeMarker(pen: Pen, [x, y]: Point, side: TradedSide, scale: number, palette: SharePosterPalette): void {
  // A day with both trades gets two smaller triangles, 3 pixels to either side at full scale, so
  // that both can be seen.
  const [size, shift] = side === 'both' ? [4.68 * scale, 3 * scale] : [6 * scale, 0]
  if (side !== 'sell') fillTriangle(pen, [x - shift, y], size, 'up', palette.positive)
  if (side !== 'buy') fillTriangle(pen, [x + shift, y], size, 'down', palette.negative)
}

function drawMarkers(
  pen: Pen,
  model: SharePosterModel,
  range: NumberRange,
  scale: number,
  palette: SharePosterPalette,
) {
  const { markers = [] } = model
  for (const index of sampleIndices(markers.length)) {
    const { position, value, side } = markers[index]
    const y = clamp(yOf(value, range), Plot.top + 5, Plot.bottom - 5)
    drawTradeMarker(pen, [xOf(position), y], side, scale, palette)
  }
}

function drawLegend(pen: Pen, series: ShareSeries[], textColor: string): void {
  let [x, y] = [Legend.left, Legend.top]
  for (const { label, color } of series) {
    const text = ellipsizeCanvasText(pen, label, Legend.size, 86)
    // Of the 32 pixels, 12 hold the dot before the text and 20 part it from the next entry.
    const width = measureCanvasText(pen, text, Legend.size) + 32
    // An entry that would pass the right edge opens a new row, unless it is already the first in
    // its row.
    if (x > Legend.left && x + width > Legend.right) [x, y] = [Legend.left, y + Legend.rowHeight]
    fillDot(pen, [x + 4, y + 7], 4, color)
    drawCanvasText(pen, text, x + 12, y, { size: Legend.size, color: textColor, maxWidth: width })
    x += width
  }
}

export function drawShareChart(pen: Pen, model: SharePosterModel, palette: SharePosterPalette): void {
  const { series, markers = [] } = model
  const range = valueRange(model)
  fillRoundRect(pen, [40, 182, 760, 358], 14, palette.card, palette.border)
  drawCanvasText(pen, model.chartTitle, 58, 198, { size: 19, color: palette.text, maxWidth: 710 })
  drawGrid(pen, model, range, palette)
  drawDates(pen, model, palette.muted)
  // Markers that overlap would hide the curve, so they go small and behind it.
  const isCrowded = markers.length * MARKER_WIDTH > Plot.right - Plot.left
  // The plot is 606 pixels wide, so 60 markers still fit side by side and 61 count as crowded.
  if (isCrowded) drawMarkers(pen, model, range, CROWDED_MARKER_SCALE, palette)
  for (const line of series) drawSeries(pen, line, range)
  if (!isCrowded) drawMarkers(pen, model, range, 1, palette)
  drawLegend(pen, series, palette.muted)
}
