/*
 * Writes the tooltip for the hovered time as lines of rich text, then offers them both as HTML and
 * as canvas text with the same styles. The hovered items decide which parts appear: the account's
 * rows with the trades of that day, the benchmark's return, or both. The amounts come from the
 * model and the trade days and not from the items, which supply just the time and the series ids.
 */
import type { ChartPalette } from '@/components/colors/chartPalette'
import { NO_VALUE } from '@/utils/text'
import { objectOrEmpty, recordsIn, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { ResearchChartColors } from '../../results/format/colors'
import { firstPresent, valueText } from '../../results/format/looseValues'
import { formatYuanGrouped, formatYuanPrice, plusIfGain, withoutTrailingZeros } from '../../results/format/numberText'
import { beijingDay, formatResearchTime, parseResearchTime } from '../../results/format/researchTime'
import { tradeSideLabel } from '../../results/format/tradeSide'
import { isFlat, type ExtentPoint } from '../axes/extents'
import { entriesOf } from '../chartOption'
import { richSegment, type RichStyles } from '../theme/richText'
import { attachCanvasTooltip, richTextToHtml } from '../theme/tooltip'
import type { EquityChartModel } from './equityAxes'
import { EQUITY_NAME, EquitySeriesIds } from './equityData'
import { tradeCount, type TradeDay } from './tradeDays'

const MAX_TRADES_SHOWN = 8

/**
 * The keys are the style names that `richSegment` is given, so a renamed key must change there
 * too.
 */
function tooltipStyles({ tooltipText, axisLabel }: ChartPalette): RichStyles {
  const figure = { fontWeight: 600, fontSize: 12, lineHeight: 20 }
  const small = { fontSize: 11, lineHeight: 18 }
  return {
    title: { ...figure, color: tooltipText, lineHeight: 21 },
    label: { color: axisLabel, width: 112, fontSize: 12, lineHeight: 20 },
    value: { ...figure, color: tooltipText },
    positive: { ...figure, color: ResearchChartColors.gain },
    negative: { ...figure, color: ResearchChartColors.loss },
    note: { ...small, color: axisLabel },
    trade: { ...small, color: tooltipText },
  }
}

const row = (label: string, value: string, style = 'value') => richSegment('label', label) + richSegment(style, value)

/** What only binary rounding makes would read as a loss of 0.00. */
function gainOf(equity: number | null, base: number | null): number | null {
  if (equity === null || base === null) return null
  // `isFlat` takes the lower value first, hence the min and max.
  return isFlat(Math.min(equity, base), Math.max(equity, base)) ? 0 : equity - base
}

function returnText(equity: number | null, base: number | null): string {
  const gain = gainOf(equity, base)
  if (gain === null || base === null) return NO_VALUE
  // `base` is positive here, as `initialBalance` turns anything else into null. From 100,000 to
  // 101,234.5 the gain is 1,234.5, or 1.2345 percent.
  const percent = (gain / base) * 100
  return `${plusIfGain(percent)}${withoutTrailingZeros(percent.toFixed(4))}%`
}

function equityRows(equity: number | null, base: number | null, returnLabel: string): string[] {
  const profit = gainOf(equity, base)
  // An unknown profit and one of zero both get the neutral tone.
  const tone = !profit ? 'value' : profit > 0 ? 'positive' : 'negative'
  return [
    row(EQUITY_NAME, formatYuanGrouped(equity)),
    row('盈亏金额', plusIfGain(profit) + formatYuanGrouped(profit), tone),
    row(returnLabel, returnText(equity, base), tone),
  ]
}

function countsLine(day: TradeDay): string {
  // Counts of zero are left out. If none remain, the plain buy and sell counts stand in, and those
  // are shown even when zero.
  const named = Object.entries(objectOrEmpty(day.counts)).filter(([, count]) => tradeCount(count) > 0)
  const counts = named.length > 0 ? named : Object.entries({ 买入: day.buy_count, 卖出: day.sell_count })
  const pieces = counts.map(([label, count]) => {
    const tone = /买|buy/i.test(label) ? 'positive' : /卖|sell/i.test(label) ? 'negative' : 'value'
    return richSegment(tone, `${label} ${tradeCount(count)} 笔`)
  })
  return richSegment('title', '当日交易：') + pieces.join(' · ')
}

function tradeLine(trade: UnknownRecord, market: unknown): string {
  const name = valueText(firstPresent(trade, ['symbol_name', 'symbol', 'name', 'code'])) || '未注明标的'
  const side = tradeSideLabel(trade, market)
  const quantity = firstPresent(trade, ['quantity', 'volume', 'qty'])
  // The number is used only as a test; the text shown is the quantity as it was given.
  const quantityText = toNumberOrNull(quantity) === null ? NO_VALUE : valueText(quantity)
  const amount = `${formatYuanPrice(trade.price ?? trade.fill_price)} × ${quantityText}`
  return `${richSegment('trade', name)} ${richSegment(side.tone ?? 'value', side.label)} ${richSegment('trade', amount)}`
}

function tradeRows(day: TradeDay, market: unknown): string[] {
  const shown = recordsIn(day.trades).slice(0, MAX_TRADES_SHOWN)
  if (shown.length === 0) return [countsLine(day), richSegment('note', '当日无成交明细')]

  // With a total of 12 and 8 trades shown, 4 remain. Without a readable total the buy and sell
  // counts are added up, and a rest of zero or less adds no line.
  const rest = (toNumberOrNull(day.total) ?? tradeCount(day.buy_count) + tradeCount(day.sell_count)) - shown.length
  const restLine = rest > 0 ? [richSegment('note', `另有 ${rest} 笔`)] : []
  return [countsLine(day), ...shown.map(trade => tradeLine(trade, market)), ...restLine]
}

/**
 * Matches the exact instant. A missing point and a gap both give null.
 */
const equityAt = (points: readonly ExtentPoint[], time: number) => points.find(({ x }) => x === time)?.y ?? null

export function equityTooltip(model: EquityChartModel, tradeDays: TradeDay[], market: unknown, palette: ChartPalette) {
  // Relies on the order of the model's series: equity first, benchmark second.
  const [{ points }, { points: benchmarkPoints }] = model.series
  const hasBenchmark = benchmarkPoints.length > 0
  const styles = tooltipStyles(palette)

  function toRichText(params: unknown): string {
    const items = entriesOf(params)
    // An item's value is a pair that starts with its time. Where no item has such a pair, the axis
    // value is used; without a readable time the tooltip stays empty.
    const time = parseResearchTime(items.map(item => item.value).find(Array.isArray)?.[0] ?? items[0]?.axisValue)
    if (time === null) return ''

    const lines = [richSegment('title', formatResearchTime(time))]
    // Markers pass this test as well, so hovering one shows the account's rows.
    if (items.some(item => item.seriesId !== EquitySeriesIds.benchmark)) {
      // A trade day may have no curve point at its own instant, so its recorded equity is the
      // fallback.
      const equity = equityAt(points, time) ?? tradeDays.find(day => day.ts === time)?.equity ?? null
      lines.push(...equityRows(equity, model.base, hasBenchmark ? '策略收益率' : '盈亏比例'))
      const hoveredDay = beijingDay(time)
      // Compared by Beijing day and not by instant, so every point of a day lists that day's
      // trades.
      const tradeDay = tradeDays.find(({ day }) => day === hoveredDay)
      if (tradeDay) lines.push(...tradeRows(tradeDay, market))
    }
    if (hasBenchmark && items.some(item => item.seriesId === EquitySeriesIds.benchmark)) {
      // The benchmark is measured against the account's initial balance, the same base as the
      // equity.
      lines.push(row(`${model.benchmarkLabel} 收益率`, returnText(equityAt(benchmarkPoints, time), model.base)))
    }
    return lines.join('\n')
  }

  return attachCanvasTooltip(params => richTextToHtml(toRichText(params), styles), toRichText, styles)
}
