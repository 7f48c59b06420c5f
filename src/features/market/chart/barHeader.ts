/*
 * Turns one bar of the chart into the texts of its header: a time and labelled values for prices,
 * change, volume and turnover. What cannot be known is written as NO_VALUE, and an index without a
 * bar gives that for the time and no fields.
 */
import { beijingDateTime } from '@/features/research/results/format/researchTime'
import { NO_VALUE } from '@/utils/text'
import { barTurnover, multiplierOf } from '../bars/turnover'
import { toneAgainst, volumeInLots, type Tone } from '../fields/fieldText'
import type { MarketChartInput } from './chartInput'
import { formatChineseUnits } from './chartNumbers'
import { priceDecimals } from './indicators'

export interface MarketChartHeader {
  time: string
  fields: { label: string; value: string; tone?: Tone }[]
}

const DAY_PERIODS = ['1d', '1w', '1M']

export function barReadoutHeader(input: MarketChartInput, index: number): MarketChartHeader {
  const { bars, period, market, previousClose } = input
  const bar = bars[index]
  if (!bar) return { time: NO_VALUE, fields: [] }

  const time = beijingDateTime(bar.timestamp).replace(/-/g, '/')
  // An intraday line is compared with the previous close throughout, other periods with the bar
  // before. A close of 10.5 after 10.4, with a previous close of 10, reads +5.00% intraday and
  // +0.96% otherwise. The first bar falls back to the previous close.
  const reference = period === 'intraday' ? previousClose : (bars[index - 1]?.close ?? previousClose)
  const change = reference !== null && reference > 0 ? 100 * (bar.close / reference - 1) : null
  const changeText = change === null ? NO_VALUE : `${change > 0 ? '+' : ''}${change.toFixed(2)}%`
  // May be an estimate: without a turnover, 150,000 shares at a close of 10.5 give 1,575,000.
  const turnover = barTurnover(bar, multiplierOf(market, input.contractMultiplier)).value
  const priceText = (price: number) => price.toFixed(priceDecimals(market))

  return {
    time: DAY_PERIODS.includes(period) ? time.slice(0, 10) : time,
    fields: [
      { label: '开', value: priceText(bar.open) },
      { label: '高', value: priceText(bar.high) },
      { label: '低', value: priceText(bar.low) },
      { label: '收', value: priceText(bar.close) },
      { label: '涨跌幅', value: changeText, tone: toneAgainst(change, 0) },
      {
        label: '成交量（手）',
        value: bar.volume === null ? NO_VALUE : formatChineseUnits(volumeInLots(bar.volume, market)),
      },
      { label: '成交额', value: turnover === undefined ? NO_VALUE : formatChineseUnits(turnover) },
    ],
  }
}
