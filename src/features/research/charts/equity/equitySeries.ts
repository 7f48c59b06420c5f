import { ResearchChartColors } from '../../results/colors'
import type { ExtentPoint } from '../axes/extents'
import { EquitySeriesIds } from './equityData'
import { tradeCount, type TradeDay } from './tradeDays'

const { gain, loss } = ResearchChartColors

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

const Markers = [
  { side: 'buys', name: '买入', color: gain, symbol: 'triangle', symbolRotate: 0 },
  { side: 'sells', name: '卖出', color: loss, symbol: 'triangle', symbolRotate: 180 },
  { side: 'both', name: '买卖双向', color: HalfGainHalfLoss, symbol: 'diamond', symbolRotate: 0 },
] as const

/** Null for a day on which nothing was bought or sold. */
export function tradedSide(day: TradeDay): 'buys' | 'sells' | 'both' | null {
  const hasSells = tradeCount(day.sell_count) > 0
  if (tradeCount(day.buy_count) > 0) return hasSells ? 'both' : 'buys'
  return hasSells ? 'sells' : null
}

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

export function markerSeries(tradeDays: readonly TradeDay[]) {
  return Markers.map(({ side, color, ...look }) => ({
    id: EquitySeriesIds[side],
    type: 'scatter',
    ...look,
    data: tradeDays.filter(day => tradedSide(day) === side).map(day => [day.ts, day.equity]),
    symbolSize: 10,
    z: 5,
    clip: true,
    emphasis: { scale: 1.35 },
    itemStyle: { color, opacity: 1, borderColor: '#ffffff', borderWidth: 1.5 },
  }))
}
