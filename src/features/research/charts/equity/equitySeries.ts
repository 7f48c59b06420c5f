/*
 * Builds the ECharts series for the curves and for the buy, sell and two-way markers. Markers have
 * a full and a crowded look, chosen by how many fall between two times. That look is applied when
 * the series are built, and can be merged again by series id afterwards.
 */
import { ResearchChartColors } from '../../results/format/colors'
import type { ExtentPoint } from '../axes/extents'
import type { EquityChartModel } from './equityAxes'
import { EquitySeriesIds } from './equityData'
import { tradedSide, type TradeDay } from './tradeDays'

const { gain, loss } = ResearchChartColors

const MARKER_SIZE = 10
const CROWDED_MARKER_SIZE = 8
/**
 * The curves set no `z` of their own, so these values alone move the markers.
 */
const BEHIND_LINES = 2
const OVER_LINES = 5

/**
 * Two stops at 0.5 make a hard edge: the left half is gain, the right half loss.
 */
const HalfGainHalfLoss = {
  type: 'linear',
  x: 0,
  y: 0,
  x2: 1,
  y2: 0,
  colorStops: [
    { offset: 0, color: gain },
    { offset: 0.5, color: gain },
    { offset: 0.5, color: loss },
    { offset: 1, color: loss },
  ],
}

/**
 * Each `side` must be both a result of `tradedSide` and a key of `EquitySeriesIds`.
 */
const Markers = [
  { side: 'buy', name: '买入', color: gain, symbol: 'triangle', symbolRotate: 0 },
  { side: 'sell', name: '卖出', color: loss, symbol: 'triangle', symbolRotate: 180 },
  { side: 'both', name: '买卖双向', color: HalfGainHalfLoss, symbol: 'diamond', symbolRotate: 0 },
] as const

/**
 * A point with `breakBefore` becomes two entries, [x, null] and [x, y], and `connectNulls: false`
 * keeps the gap open. A single readable point makes no line, so its symbol is shown instead.
 */
export function curveSeries(id: string, name: string, color: string, points: readonly ExtentPoint[]) {
  return {
    id,
    name,
    type: 'line',
    // An empty value before a point ends the line there.
    data: points.flatMap(({ x, y, breakBefore }) => (breakBefore ? [null, y] : [y]).map(value => [x, value])),
    smooth: true,
    connectNulls: false,
    showSymbol: points.filter(point => point.y !== null).length === 1,
    symbol: 'circle',
    symbolSize: 5,
    itemStyle: { color },
    lineStyle: { width: 2, color },
  }
}

/** Whether the markers between two times lie so close that at their full size they would hide the curve. */
export function areMarkersCrowded({ series, plotWidth }: EquityChartModel, [from, to]: readonly [number, number]) {
  const [, , markers] = series
  // Both ends count. At a width of 700, 70 markers still fit and 71 are crowded.
  return markers.points.filter(({ x }) => x >= from && x <= to).length * MARKER_SIZE > plotWidth
}

function markerStyle(isCrowded: boolean) {
  return isCrowded
    ? { symbolSize: CROWDED_MARKER_SIZE, z: BEHIND_LINES, itemStyle: { borderWidth: 0 } }
    : { symbolSize: MARKER_SIZE, z: OVER_LINES, itemStyle: { borderWidth: 1.5 } }
}

/** Merges into a drawn chart whose zoom has changed. */
export function markerStyles(isCrowded: boolean) {
  // Carries just the id and what changes, so the merge leaves data and colours alone.
  return Markers.map(({ side }) => ({ id: EquitySeriesIds[side], ...markerStyle(isCrowded) }))
}

export function markerSeries(tradeDays: readonly TradeDay[], isCrowded: boolean) {
  const style = markerStyle(isCrowded)
  // `itemStyle` is set again after the spread, which would otherwise leave only the border width.
  return Markers.map(({ side, color, ...look }) => ({
    id: EquitySeriesIds[side],
    type: 'scatter',
    ...look,
    data: tradeDays.filter(day => tradedSide(day) === side).map(day => [day.ts, day.equity]),
    ...style,
    clip: true,
    emphasis: { scale: 1.35 },
    itemStyle: { color, opacity: 1, borderColor: '#ffffff', ...style.itemStyle },
  }))
}
