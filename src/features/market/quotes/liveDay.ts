/** One instrument's trading day, as the socket's quotes and the polled minute bars tell it together. */
import type { Market, MarketBar, MarketInstrument, MarketIntraday } from '@/services/api/records/market'
import { barTradingDate, minuteBarTime } from '../bars/calendar'
import { applyTickToMinuteBars, lastBarOf, mergeBarsByTimestamp, sumOfKnown } from '../bars/minuteBars'
import { hasBookLevels } from './book'
import type { MarketQuote } from './types'

/** How far the device's clock may lag behind the exchange's. */
export const CLOCK_TOLERANCE_MS = 5000

export interface LiveDay {
  intraday: MarketIntraday | null
  minuteBars: readonly MarketBar[]
  /** By the time of their bar: the highest and lowest live price, which a later reply may not have seen. */
  extremes: Readonly<Record<number, { high: number; low: number }>>
  liveQuote: MarketQuote | null
  /** The last quote that carried a book. */
  bookQuote: MarketQuote | null
}

export interface Selection {
  market: Market
  instrument: MarketInstrument
}

const NO_MINUTES = { minuteBars: [], extremes: {} }

export const EMPTY_DAY: LiveDay = { intraday: null, liveQuote: null, bookQuote: null, ...NO_MINUTES }

/** The running minute is named by its end, which lies after any quote: there the volumes tell which of both is newer. */
function hasNewerTrades(quote: MarketQuote, bars: readonly MarketBar[], { market, instrument }: Selection): boolean {
  const last = lastBarOf(bars)
  if (!last || quote.timestamp >= last.timestamp) return true
  if (minuteBarTime(quote.timestamp, market, instrument.trading_hours) !== last.timestamp) return false
  const volume = sumOfKnown(bars.map(bar => bar.volume))
  return volume !== null && quote.cumulativeVolume !== null && quote.cumulativeVolume > volume
}

export function applyIntraday(day: LiveDay, reply: MarketIntraday, { market, instrument }: Selection): LiveDay {
  const [heldDate, date] = [day.intraday?.trading_date, reply.trading_date]
  if (heldDate && date && date < heldDate) return day
  const quote = day.liveQuote
  // At the opening the socket is first in the new day. Yesterday's minutes must not join its line.
  if (quote && date && date < barTradingDate(quote, market)) return { ...day, intraday: reply }

  const { minuteBars, extremes }: Pick<LiveDay, 'minuteBars' | 'extremes'> =
    heldDate && date && date > heldDate ? NO_MINUTES : day

  const merged = mergeBarsByTimestamp(minuteBars, reply.bars).map(bar => {
    const seen = extremes[bar.timestamp]
    return seen ? { ...bar, high: Math.max(bar.high, seen.high), low: Math.min(bar.low, seen.low) } : bar
  })
  const isQuoteAhead =
    quote !== null &&
    hasNewerTrades(quote, merged, { market, instrument }) &&
    barTradingDate(quote, market) >= (date ?? '')
  return {
    ...day,
    intraday: reply,
    extremes,
    minuteBars: isQuoteAhead ? applyTickToMinuteBars(merged, quote, quote, market, instrument) : merged,
  }
}

function withPrice(day: LiveDay, quote: MarketQuote, { market, instrument }: Selection): LiveDay {
  const { price, timestamp } = quote
  const previous = day.liveQuote
  if (price === null || (previous && timestamp < previous.timestamp)) return day

  const dateBefore = previous ? barTradingDate(previous, market) : day.intraday?.trading_date
  const date = barTradingDate(quote, market)
  if (dateBefore && date < dateBefore) return day
  const { minuteBars, extremes }: Pick<LiveDay, 'minuteBars' | 'extremes'> =
    dateBefore && date > dateBefore ? NO_MINUTES : day

  const label = minuteBarTime(timestamp, market, instrument.trading_hours)
  const { high, low } = extremes[label] ?? { high: price, low: price }
  return {
    ...day,
    liveQuote: quote,
    extremes: { ...extremes, [label]: { high: Math.max(high, price), low: Math.min(low, price) } },
    minuteBars: applyTickToMinuteBars(minuteBars, quote, previous, market, instrument),
  }
}

/** Book and price are ordered apart: a quote too old for the one may still be the newest for the other. */
export function applyLiveQuote(day: LiveDay, quote: MarketQuote, selection: Selection, now: number): LiveDay {
  if (quote.timestamp > now + CLOCK_TOLERANCE_MS) return day
  const hasNewestBook = hasBookLevels(quote) && quote.timestamp >= (day.bookQuote?.timestamp ?? 0)
  return withPrice(hasNewestBook ? { ...day, bookQuote: quote } : day, quote, selection)
}
