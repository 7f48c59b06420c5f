/** Where the panes lie and which bars fit. Lengths are in px. */
import { KlineStyle } from '@/features/research/charts/kline/klineStyle'
import type { MarketBar } from '@/services/api/records/market'
import { clamp } from '@/utils/values'

export interface ChartPaneBox {
  left: number
  right: number
  top: number
  height: number
}

export interface BarWindow {
  /** The category at the left edge. Below 0 it pushes a few bars to the right. */
  firstSlot: number
  /** Bars and the empty slots after them. */
  categoryCount: number
  /** The bars whose time is written on the axis. */
  labelled: number[]
  candleWidth: number
  barWidth: number
}

const TIME_AXIS_HEIGHT = 26
export const MIN_PERCENT_AXIS_WIDTH = 62
const MIN_PRICE_AXIS_WIDTH = 52
const RIGHT_PADDING = 16
/** A time label at the largest font size, with some padding. */
const TIME_LABEL_WIDTH = 96

export function priceAxisWidth(bars: readonly MarketBar[], decimals: number): number {
  const extremes = [Math.max(0, ...bars.map(bar => bar.high)), Math.min(0, ...bars.map(bar => bar.low))]
  return Math.max(MIN_PRICE_AXIS_WIDTH, ...extremes.map(price => 7 * price.toFixed(decimals).length + 10))
}

/** The price pane, and `count` indicator panes below it. */
export function layoutChartPanes(height: number, count: number, { left, right }: Pick<ChartPaneBox, 'left' | 'right'>) {
  const subHeight = Math.min(KlineStyle.subPaneMaxHeight, (height * KlineStyle.subPaneFraction) / count)
  const mainHeight = height - TIME_AXIS_HEIGHT - count * (subHeight + 1)
  const pane = (top: number, own: number): ChartPaneBox => ({ left, right, top, height: Math.max(1, own) })
  const subPanes = Array.from({ length: count }, (_, above) =>
    pane(mainHeight + 1 + above * (subHeight + 1), subHeight),
  )
  return [pane(0, mainHeight), ...subPanes]
}

/** A candle is an odd number of pixels wide, so that its wick stands in the middle. */
export function barWidths(spacing: number) {
  const shrink = 1 - (KlineStyle.barGapRatio * Math.atan(Math.max(4, spacing) - 4)) / (Math.PI / 2)
  const fitting = Math.floor(spacing * shrink)
  const width = Math.max(1, fitting % 2 === 0 && fitting + 2 >= spacing ? fitting - 1 : fitting)
  const half = Math.floor(width / 2)
  return { candleWidth: 2 * half + 1, barWidth: Math.max(1, 2 * half) }
}

/** The intraday line shows all its bars; candles keep their size, and the newest fill the plot. */
export function barWindow(barCount: number, plotLeft: number, plotWidth: number, isIntraday: boolean): BarWindow {
  const categoryCount = barCount + (isIntraday ? 0 : Math.ceil(RIGHT_PADDING / KlineStyle.barSpace))
  const spacing = isIntraday ? clamp(plotWidth / (barCount + 1), 0.1, 40) : KlineStyle.barSpace
  const slots = Math.max(1, Math.round(plotWidth / spacing))
  const firstSlot = isIntraday ? Math.min(0, categoryCount - slots) : categoryCount - slots
  const barSpace = plotWidth / Math.max(1, categoryCount - firstSlot)

  const step = Math.ceil(TIME_LABEL_WIDTH / barSpace)
  const clearsLeftEdge = (index: number) => plotLeft + (index - firstSlot) * barSpace >= TIME_LABEL_WIDTH / 2
  const labelled = Array.from({ length: Math.ceil(barCount / step) }, (_, at) => at * step).filter(clearsLeftEdge)
  return { firstSlot, categoryCount, labelled, ...barWidths(barSpace) }
}

/** The chart cannot be zoomed or moved, so it is given only the bars from this one on. */
export const firstInSight = ({ firstSlot }: BarWindow) => Math.max(0, firstSlot)
