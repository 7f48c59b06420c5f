/*
 * Computes moving averages and the MACD from closes or volumes and writes their values as text.
 * Results stay parallel to the input, so an index means the same bar throughout, and null marks
 * bars too early for an average. macdFigures averages twice, first the closes and then the
 * difference of those averages.
 */
import { KlineStyle } from '@/features/research/charts/kline/klineStyle'
import { movingAverage } from '@/features/research/charts/kline/volumeReadout'
import type { Market } from '@/services/api/records/market'
import { formatFixedGrouped, formatRoundedChineseUnits } from './chartNumbers'

export type IndicatorName = 'MA' | 'VOL' | 'MACD'

/** One for each bar; null where there is none yet. */
type Values = (number | null)[]

interface BarStyle {
  color: string
  isHollow?: boolean
}

export interface IndicatorFigure {
  title: string
  values: Values
  /** Given for a figure that is drawn as bars; the others are lines. */
  styleAt?(index: number): BarStyle
}

export interface Indicator {
  name: IndicatorName
  figures: IndicatorFigure[]
}

export const priceDecimals = (market: Market) => (market === 'stock' ? 2 : 3)

export const defaultIndicatorParams = (name: IndicatorName) => (name === 'MACD' ? [12, 26, 9] : [5, 10, 20])

export function formatIndicatorValue(value: number, name: IndicatorName, market: Market): string {
  if (name === 'VOL') return formatRoundedChineseUnits(value)
  return formatFixedGrouped(value, name === 'MA' ? priceDecimals(market) : 4)
}

/** Of prices or volumes. A running sum can end a hair below zero, which would read "-0". */
export function averageFigures(values: Values, periods: readonly number[]): IndicatorFigure[] {
  return periods.map(period => ({
    title: `MA${period}`,
    values: movingAverage(values, period).map(average => average && Math.max(0, average)),
  }))
}

/** Begins as the plain mean of the first `period` values. */
function exponentialAverage(values: Values, period: number): Values {
  let count = 0
  let average = 0
  return values.map(value => {
    if (value === null) return null
    count++
    // Until `count` reaches `period` this is a partial sum, hence the nulls below. With period 3
    // the values 1, 2, 6 give 3, and a following 5 gives 3 + 2 * 2 / 4 = 4.
    average += count <= period ? value / period : (2 * (value - average)) / (period + 1)
    return count < period ? null : average
  })
}

function differences(first: Values, second: Values, scale = 1): Values {
  return first.map((value, index) => {
    const other = second[index]
    return value === null || other === null ? null : (value - other) * scale
  })
}

export function macdFigures(closes: Values, [short, long, signal]: readonly number[]): IndicatorFigure[] {
  const dif = differences(exponentialAverage(closes, short), exponentialAverage(closes, long))
  // The leading nulls of `dif` are passed over uncounted. With 12, 26 and 9 `dif` begins at index
  // 25, and `dea` eight bars later at 33.
  const dea = exponentialAverage(dif, signal)
  const macd = differences(dif, dea, 2)

  function styleAt(index: number): BarStyle {
    // A missing value counts as 0, and a value with none before it counts as risen, so the first
    // MACD bar is hollow.
    const value = macd[index] ?? 0
    const color = value > 0 ? KlineStyle.indicatorUp : KlineStyle.indicatorDown
    return {
      color: value === 0 ? KlineStyle.indicatorNeutral : color,
      isHollow: value > (macd[index - 1] ?? -Infinity),
    }
  }

  return [
    { title: 'DIF', values: dif },
    { title: 'DEA', values: dea },
    { title: 'MACD', values: macd, styleAt },
  ]
}
