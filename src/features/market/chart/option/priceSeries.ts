/*
 * Builds what the price pane draws: candles with their marks, or the intraday line with its lines
 * and colouring. Both series take their points from pointsInSight, which leaves out the bars left
 * of the window but keeps the index each bar has in the full list. lastPriceTag supplies the last
 * price to both charts: candleMarks turns it into a level of the trace, markLines into a line of
 * the intraday series. riseAndFall belongs with intradaySeries, which leaves its line uncoloured
 * when a previous close is known.
 */
import { candleColors, KlineStyle } from '@/features/research/charts/kline/klineStyle'
import type { Trace } from '@/features/research/charts/host/traces'
import type { MarketBar } from '@/services/api/records/market'
import { lastBarOf } from '../../bars/minuteBars'
import { CHART_FONT, ChartColors, type MarketChartInput } from '../chartInput'
import { priceDecimals } from '../indicators'
import { firstInSight, type BarWindow } from './geometry'
import { barColor } from './indicatorSeries'

/**
 * The same for all markets, whereas candles take their colours from candleColors by market.
 */
const IntradayColors = { up: '#dc2626', down: '#16a34a' }

/**
 * The first column is the category on the time axis, which still counts all bars. If the window
 * starts at bar 40, the first point has x = 40, not 0.
 */
function pointsInSight(bars: readonly MarketBar[], window: BarWindow, valuesOf: (bar: MarketBar) => number[]) {
  const first = firstInSight(window)
  return bars.slice(first).map((bar, offset) => [first + offset, ...valuesOf(bar)])
}

/**
 * Coloured by the last bar's own open and close, so the tag matches its candle, not the change
 * since the previous close.
 */
function lastPriceTag({ bars, market }: MarketChartInput) {
  const last = lastBarOf(bars)
  if (!last) return undefined
  const color = barColor(last, market, KlineStyle.axis)
  const box = { color: '#FFFFFF', backgroundColor: color, borderRadius: 2, padding: 4, fontSize: KlineStyle.fontSize }
  return { price: last.close, color, text: last.close.toFixed(priceDecimals(market)), box }
}

/**
 * Either line can be absent: the baseline without a previous close, the dashed one without a last
 * bar.
 */
function markLines(input: MarketChartInput, baseline: number | null) {
  const data: object[] = []
  if (baseline !== null) {
    const lineStyle = { color: KlineStyle.baseline, width: 1, type: 'solid' }
    data.push({ yAxis: baseline, lineStyle, label: { show: false } })
  }
  const last = lastPriceTag(input)
  if (last) {
    const label = { position: 'end', distance: 3, formatter: last.text, ...last.box }
    data.push({ yAxis: last.price, lineStyle: { color: last.color, width: 1, type: [4, 4] }, label })
  }
  // The library would round a line's value to two decimals, and an ETF's line would miss its price.
  return { silent: true, symbol: 'none', animation: false, precision: -1, data }
}

/** The highest and the lowest price in sight. */
function extremeNotes({ bars, market, theme }: MarketChartInput, window: BarWindow): Trace['notes'] {
  const highs = pointsInSight(bars, window, bar => [bar.high])
  const lows = pointsInSight(bars, window, bar => [bar.low])
  // The reduces below have no starting value and would throw on an empty list.
  if (highs.length === 0) return []
  // The strict comparisons keep the earliest bar when several share the extreme price.
  const extremes = [
    highs.reduce((best, point) => (point[1] > best[1] ? point : best)),
    lows.reduce((best, point) => (point[1] < best[1] ? point : best)),
  ]

  const look = { color: ChartColors[theme].text, fontSize: KlineStyle.highLowFontSize, fontFamily: CHART_FONT }
  return extremes.map(([index, value]) => {
    const figure = value.toFixed(priceDecimals(market))
    // Beside the newest bars the label would run into the tag of the last price.
    const isNearAxis = window.categoryCount - index <= figure.length + 1
    // The dash stays on the side of the candle. With 100 categories and "12.34", five characters
    // long, bars from index 94 on have the text to their left.
    const text = isNearAxis ? `${figure} —` : `— ${figure}`
    return { index, value, side: isNearAxis ? 'left' : 'right', label: { ...look, text } }
  })
}

/** Over the candles. As marks of their series they would take a seventh of a tick's time. */
export function candleMarks(input: MarketChartInput, window: BarWindow): Pick<Trace, 'levels' | 'notes'> {
  const last = lastPriceTag(input)
  // Without a last bar `levels` is undefined, not an empty list.
  const levels = last && [
    { value: last.price, color: last.color, tag: { ...last.box, text: last.text, fontFamily: CHART_FONT } },
  ]
  return { levels, notes: extremeNotes(input, window) }
}

/**
 * The values after the index must stay in the order open, close, low, high, which the library
 * expects of a candlestick and `encode` maps by position.
 */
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
  }
}

export function intradaySeries(input: MarketChartInput, window: BarWindow) {
  const { bars, previousClose } = input
  const data = pointsInSight(bars, window, bar => [bar.close])
  // Without a previous close there is nothing to compare with, so the line gets one fixed colour.
  // Otherwise its colour is left to riseAndFall, and the area is filled from the previous close
  // instead of the axis.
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
  // A price equal to the close counts as up. The range has to enclose all prices, as one outside
  // it would match neither piece.
  const pieces = [
    { gte: close, lte: max, color: IntradayColors.up },
    { gte: min, lt: close, color: IntradayColors.down },
  ]
  // Dimension 1 is the close in the points of intradaySeries, which must be the first series of
  // the chart for `seriesIndex` 0 to hit it.
  return { type: 'piecewise', show: false, seriesIndex: 0, dimension: 1, pieces }
}
