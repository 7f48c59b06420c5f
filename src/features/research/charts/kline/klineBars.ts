/*
 * Turns an untyped payload into one colour-coded record per daily candle and places trade markers
 * on those candles. `tradePoints` needs the bars that `klineBars` gave, because a marker finds its
 * candle by the day text derived there. Values that cannot be read as numbers become null and
 * leave the bar in place.
 */
import { NO_VALUE } from '@/utils/text'
import { objectOrEmpty, ownValue, recordsIn, toNumberOrNull } from '@/utils/values'
import { ResearchChartColors } from '../../results/format/colors'
import { valueText } from '../../results/format/looseValues'
import { beijingDay } from '../../results/format/researchTime'

type KlineBar = ReturnType<typeof klineBars>[number]

const { rising, falling, flat } = ResearchChartColors
const OffsetLabels: Record<string, string> = { open: '开仓', close: '平仓' }
const FIRST_MARKER_GAP = 7
const MARKER_STEP = 12

/**
 * Text that begins with a date keeps that date, whatever time or zone follows. Anything else is
 * read as a number and placed in Beijing's calendar: 16:00 UTC on 2024-01-01 gives 2024-01-02.
 */
function dayOf(timestamp: unknown): string {
  return /^\d{4}-\d{2}-\d{2}/.exec(valueText(timestamp))?.[0] ?? beijingDay(toNumberOrNull(timestamp))
}

export function klineBars(payload: unknown) {
  return recordsIn(objectOrEmpty(payload).bars).map(bar => {
    const [open, close, low, high, volume] = [bar.open, bar.close, bar.low, bar.high, bar.volume].map(toNumberOrNull)
    // A bar without an open or a close counts as unchanged, so it is drawn flat.
    const change = open === null || close === null ? 0 : close - open
    const color = change > 0 ? rising : change < 0 ? falling : flat
    return { day: dayOf(bar.timestamp), open, close, low, high, volume, color }
  })
}

/** Buys under their candle and sells above it; several of one day stack outwards. */
export function tradePoints(bars: KlineBar[], markers: unknown) {
  const barsByDay = new Map(bars.map(bar => [bar.day, bar]))
  const stackHeights = new Map<string, number>()

  return recordsIn(markers).flatMap(({ day, side, offset, count }) => {
    const bar = barsByDay.get(valueText(day))
    const isBuy = side === 'buy'
    const price = isBuy ? bar?.low : bar?.high
    if (!bar || price === null) return []

    const stack = `${bar.day}:${isBuy}`
    const earlier = stackHeights.get(stack) ?? 0
    // Counted only after the check above, so a dropped marker leaves no hole in the stack.
    // Successive gaps are 7, 19 and 31 px.
    stackHeights.set(stack, earlier + 1)
    const gap = FIRST_MARKER_GAP + MARKER_STEP * earlier
    const action = (isBuy ? '买入' : '卖出') + (ownValue(OffsetLabels, valueText(offset)) ?? '')
    return {
      name: `${action} ${toNumberOrNull(count) ?? NO_VALUE} 笔`,
      coord: [bar.day, price],
      value: count,
      symbol: 'triangle',
      symbolSize: 10,
      symbolRotate: isBuy ? 0 : 180,
      symbolOffset: [0, isBuy ? gap : -gap],
      itemStyle: { color: isBuy ? rising : falling },
      label: { show: false },
    }
  })
}
