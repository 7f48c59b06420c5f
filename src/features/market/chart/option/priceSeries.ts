import { candleColors, KlineStyle } from '@/features/research/charts/kline/klineStyle'
import type { MarketBar } from '@/services/api/records/market'
import { lastBarOf } from '../../bars/minuteBars'
import { ChartColors, type MarketChartInput } from '../chartInput'
import { priceDecimals } from '../indicators'
import { firstInSight, type BarWindow } from './geometry'
import { barColor } from './indicatorSeries'

const IntradayColors = { up: '#dc2626', down: '#16a34a' }

function pointsInSight(bars: readonly MarketBar[], window: BarWindow, valuesOf: (bar: MarketBar) => number[]) {
  const first = firstInSight(window)
  return bars.slice(first).map((bar, offset) => [first + offset, ...valuesOf(bar)])
}

function markLines({ bars, market }: MarketChartInput, baseline: number | null) {
  const data: object[] = []
  if (baseline !== null) {
    const lineStyle = { color: KlineStyle.baseline, width: 1, type: 'solid' }
    data.push({ yAxis: baseline, lineStyle, label: { show: false } })
  }
  const last = lastBarOf(bars)
  if (last) {
    const color = barColor(last, market, KlineStyle.axis)
    const box = { color: '#FFFFFF', backgroundColor: color, borderRadius: 2, padding: 4, fontSize: KlineStyle.fontSize }
    const label = { position: 'end', distance: 3, formatter: last.close.toFixed(priceDecimals(market)), ...box }
    data.push({ yAxis: last.close, lineStyle: { color, width: 1, type: [4, 4] }, label })
  }
  // The library would round a line's value to two decimals, and an ETF's line would miss its price.
  return { silent: true, symbol: 'none', animation: false, precision: -1, data }
}

/** The highest and the lowest price in sight. */
function extremeMarks({ bars, market, theme }: MarketChartInput, window: BarWindow) {
  const highs = pointsInSight(bars, window, bar => [bar.high])
  const lows = pointsInSight(bars, window, bar => [bar.low])
  const extremes =
    highs.length === 0
      ? []
      : [
          highs.reduce((best, point) => (point[1] > best[1] ? point : best)),
          lows.reduce((best, point) => (point[1] < best[1] ? point : best)),
        ]

  // Beside the newest bars the label would run into the tag of the last price.
  function labelOf([index, price]: number[]) {
    const figure = price.toFixed(priceDecimals(market))
    const isNearAxis = window.categoryCount - index <= figure.length + 1
    return isNearAxis ? { position: 'left', formatter: `${figure} —` } : { position: 'right', formatter: `— ${figure}` }
  }

  const text = { color: ChartColors[theme].text, fontSize: KlineStyle.highLowFontSize, fontWeight: 'normal' }
  return {
    silent: true,
    // A label is drawn only with a symbol.
    symbol: 'circle',
    symbolSize: 0,
    label: { show: true, distance: 5, ...text },
    data: extremes.map(coord => ({ coord, label: labelOf(coord) })),
  }
}

export function candleSeries(input: MarketChartInput, window: BarWindow) {
  const { up, down } = candleColors(input.market)
  return {
    id: 'price',
    name: 'K线',
    type: 'candlestick',
    encode: { x: 0, y: [1, 2, 3, 4] },
    data: pointsInSight(input.bars, window, bar => [bar.open, bar.close, bar.low, bar.high]),
    barWidth: window.candleWidth,
    itemStyle: {
      color: up,
      color0: down,
      borderColor: up,
      borderColor0: down,
      borderColorDoji: KlineStyle.axis,
      borderWidth: 1,
    },
    markLine: markLines(input, null),
    markPoint: extremeMarks(input, window),
  }
}

export function intradaySeries(input: MarketChartInput, window: BarWindow) {
  const { bars, previousClose } = input
  const data = pointsInSight(bars, window, bar => [bar.close])
  const look =
    previousClose === null
      ? {
          smooth: true,
          lineStyle: { color: KlineStyle.intradayLine, width: KlineStyle.fallbackLineWidth },
          areaStyle: { color: KlineStyle.intradayArea, opacity: 1 },
        }
      : {
          lineStyle: { width: KlineStyle.intradayLineWidth },
          areaStyle: { origin: previousClose, opacity: KlineStyle.intradayOpacity },
        }
  return {
    id: 'price',
    name: '价格',
    type: 'line',
    data,
    symbol: 'none',
    showSymbol: false,
    ...look,
    markLine: markLines(input, previousClose),
  }
}

/** Colours the intraday line red above the previous close and green below it. */
export function riseAndFall(close: number, { min, max }: { min: number; max: number }) {
  const pieces = [
    { gte: close, lte: max, color: IntradayColors.up },
    { gte: min, lt: close, color: IntradayColors.down },
  ]
  return { type: 'piecewise', show: false, seriesIndex: 0, dimension: 1, pieces }
}
