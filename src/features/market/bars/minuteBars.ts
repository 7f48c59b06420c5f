import type { Market, MarketBar, MarketInstrument } from '@/services/api/records/market'
import type { MarketQuote } from '../quotes/types'
import { barTradingDate, dayOfDate, isInSession, MINUTE_MS, minuteBarTime, minuteOfDay, tradingDayOf } from './calendar'

type Traded = Pick<MarketBar, 'volume' | 'turnover'>

/** 09:00 to 09:31. */
const isAtOpening = (bar: MarketBar) => minuteOfDay(bar.timestamp) >= 540 && minuteOfDay(bar.timestamp) <= 571

export const lastBarOf = (bars: readonly MarketBar[]): MarketBar | undefined => bars[bars.length - 1]

/** Null when any of them is unknown. */
export function sumOfKnown(values: readonly (number | null)[]): number | null {
  return values.reduce((sum, value) => (sum === null || value === null ? null : sum + value), 0)
}

/** One bar for each time, oldest first; of two the later given wins. */
export function mergeBarsByTimestamp(bars: readonly MarketBar[], newerBars: readonly MarketBar[]): MarketBar[] {
  const byTime = new Map([...bars, ...newerBars].map(bar => [bar.timestamp, bar]))
  return [...byTime.values()].sort((first, second) => first.timestamp - second.timestamp)
}

const growth = (now: number | null, before: number | null) =>
  now === null || before === null || now < before ? null : now - before

/** What the day's totals hold beyond the earlier minutes. Undefined where that cannot be told. */
function restOfTotals(earlier: MarketBar[], quote: MarketQuote, soFar: Traded): Traded | undefined {
  const earlierVolume = sumOfKnown(earlier.map(bar => bar.volume))
  if (earlierVolume === null || quote.cumulativeVolume === null) return undefined
  const volume = growth(quote.cumulativeVolume, earlierVolume)
  if (volume === null) return soFar
  // The sum of the minutes misses the day's amount by a hair, so the rest of it need not be nothing.
  if (volume === 0) return { volume, turnover: 0 }
  return { volume, turnover: growth(quote.cumulativeAmount, sumOfKnown(earlier.map(bar => bar.turnover))) }
}

function withGrowth(current: Traded | undefined, quote: MarketQuote, previous: MarketQuote): Traded {
  const { volume, turnover } = current ?? { volume: 0, turnover: 0 }
  if (volume === null) return { volume, turnover: null }
  return {
    volume: volume + (growth(quote.cumulativeVolume, previous.cumulativeVolume) ?? 0),
    turnover: sumOfKnown([turnover, growth(quote.cumulativeAmount, previous.cumulativeAmount) ?? 0]),
  }
}

/** The minute bars of the quote's trading date, with the quote in the last of them. */
export function applyTickToMinuteBars(
  bars: readonly MarketBar[],
  quote: MarketQuote,
  previousQuote: MarketQuote | null,
  market: Market,
  instrument: MarketInstrument,
): readonly MarketBar[] {
  const { price } = quote
  if (price === null) return bars

  const date = barTradingDate(quote, market)
  const day = dayOfDate(date)
  const kept = bars.filter(bar => tradingDayOf(bar.timestamp, market) === day)
  // After a longer gap the growth of the totals would put the trades of several minutes into one.
  const followsPrevious =
    previousQuote !== null &&
    barTradingDate(previousQuote, market) === date &&
    quote.timestamp - previousQuote.timestamp <= MINUTE_MS
  // Futures differ in their hours: where none are told, a trade shows that the market is open.
  const tellsNoHours = market === 'future' && !instrument.trading_hours
  const hasTraded = followsPrevious && !!growth(quote.cumulativeVolume, previousQuote.cumulativeVolume)
  if (!(tellsNoHours && hasTraded) && !isInSession(quote.timestamp, market, instrument.trading_hours)) return kept
  const timestamp = minuteBarTime(quote.timestamp, market, instrument.trading_hours)
  const last = lastBarOf(kept)
  if (last && last.timestamp > timestamp) return kept

  const current = last?.timestamp === timestamp ? last : undefined
  const earlier = current ? kept.slice(0, -1) : kept
  const soFar = { volume: current?.volume ?? null, turnover: current?.turnover ?? null }
  const isWholeDay = market !== 'future' && kept.length > 0 && isAtOpening(kept[0])
  const traded =
    (isWholeDay ? restOfTotals(earlier, quote, soFar) : undefined) ??
    (followsPrevious ? withGrowth(current, quote, previousQuote) : soFar)

  const { open = price, high = price, low = price } = current ?? {}
  return [
    ...earlier,
    { timestamp, open, high: Math.max(high, price), low: Math.min(low, price), close: price, ...traded },
  ]
}
