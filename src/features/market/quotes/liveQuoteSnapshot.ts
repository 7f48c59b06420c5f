/** Brings the polled snapshot up to the newest price, and with it everything that follows from the price. */
import type { Market, MarketBar, MarketSnapshot } from '@/services/api/records/market'
import { barTradingDate, dayOfDate, MINUTE_MS, minuteBarTime, startOfDay } from '../bars/calendar'
import { lastBarOf, sumOfKnown } from '../bars/minuteBars'
import type { MarketQuote } from './types'

/** For so long a quote counts as live. */
export const FRESH_MS = 15_000

/**
 * Minutes from midnight: 9 × 60 + 31, so 09:31. A bar is named by the end of its minute, hence not
 * 09:30.
 */
const FIRST_STOCK_MINUTE = 571
const HALF_DAY_BARS = 120
const LUNCH_MINUTES = 90

type Figure = number | null | undefined

/**
 * Null when the part is missing or the whole is missing or zero, so no division yields Infinity. A
 * part of 0 still gives 0.
 */
const ratio = (part: Figure, whole: Figure, scale = 1) => (part != null && whole ? (part / whole) * scale : null)

/** The running bar's label lies in the future, so a quote also counts when it is what that bar closes with. */
function isQuoteCurrent(quote: MarketQuote | null, last: MarketBar | undefined, market: Market): boolean {
  if (!quote || quote.price === null) return false
  if (!last || quote.timestamp >= last.timestamp) return true
  // With a last bar of 09:32 that closes at 11, a quote of 09:31:20 counts at 11. At 10.9 the bar
  // has moved on without it, and the bar's close is used.
  return minuteBarTime(quote.timestamp, market) === last.timestamp && quote.price === last.close
}

/** A stock's volume of the day, if no minute since the opening is missing. */
function sessionVolume(bars: readonly MarketBar[], date: string): number | null {
  const opening = startOfDay(dayOfDate(date)) + FIRST_STOCK_MINUTE * MINUTE_MS
  // Index 119 gives 571 + 119 = 690, or 11:30. Index 120 adds the break: 571 + 120 + 90 = 781, or
  // 13:01.
  const timeOf = (index: number) => opening + (index + (index < HALF_DAY_BARS ? 0 : LUNCH_MINUTES)) * MINUTE_MS
  // `every` is true for an empty list, so the length needs its own check.
  const isWhole = bars.length > 0 && bars.length <= 2 * HALF_DAY_BARS
  return isWhole && bars.every((bar, index) => bar.timestamp === timeOf(index))
    ? sumOfKnown(bars.map(bar => bar.volume))
    : null
}

/**
 * Share counts give market values directly, while the multiples are scaled from the snapshot's own
 * price. From 10 to 11 a `pe_ttm` of 20 becomes 22, and the dividend yield, which falls as the
 * price rises, goes from 2.2 to 2. A missing share count or old price leaves the known figure as
 * it was.
 */
function valuationAt(price: number, snapshot: MarketSnapshot): MarketSnapshot {
  const { last_price: before, dividend_yield_ttm: dividendYield } = snapshot
  const worth = (shares: Figure, known: Figure) => (shares ? price * shares : known)
  const rescaled = (multiple: Figure) => (multiple != null && before ? (multiple * price) / before : multiple)
  return {
    total_market_cap: worth(snapshot.total_shares, snapshot.total_market_cap),
    float_market_cap: worth(snapshot.float_shares, snapshot.float_market_cap),
    free_float_market_cap: worth(snapshot.free_float_shares, snapshot.free_float_market_cap),
    pe_static: rescaled(snapshot.pe_static),
    pe_ttm: rescaled(snapshot.pe_ttm),
    pb: rescaled(snapshot.pb),
    ps_ttm: rescaled(snapshot.ps_ttm),
    dividend_yield_ttm: dividendYield != null && before ? (dividendYield * before) / price : dividendYield,
  }
}

function sourceOf(quote: MarketQuote | null): string {
  if (!quote) return 'intraday'
  return quote.isClose ? 'close_quote' : 'websocket'
}

/**
 * Takes the price from the quote if it is current, else from the last bar. When neither gives
 * anything as new as the snapshot, the same snapshot object is returned.
 */
export function liveQuoteSnapshot(
  snapshot: MarketSnapshot | null,
  newestQuote: MarketQuote | null,
  liveBars: readonly MarketBar[],
  intradayDate: string | undefined,
  referencePrice: number | null,
  market: Market,
  now: number,
): MarketSnapshot | null {
  if (!snapshot) return null
  const last = lastBarOf(liveBars)
  const quote = isQuoteCurrent(newestQuote, last, market) ? newestQuote : null
  const price = quote?.price ?? last?.close
  const asOf = (quote ?? last)?.timestamp
  const date = quote ? barTradingDate(quote, market) : intradayDate
  if (price === undefined || asOf === undefined || !date || date < (snapshot.trading_date ?? '')) return snapshot
  const isNewDay = date !== snapshot.trading_date
  // Times are compared within one day only. An equal time goes on, so a quote of the same moment
  // can still fill in its figures.
  if (!isNewDay && asOf < (snapshot.as_of ?? 0)) return snapshot

  // What the snapshot knows of the day that is shown: nothing, once another has begun.
  const today: MarketSnapshot = isNewDay ? {} : snapshot
  const isFuture = market === 'future'
  // The reference price belongs to the day of the intraday reply. For a quote of another day it
  // would be the wrong base, so the quote's own previous close is taken.
  const stockBase = (date === intradayDate ? referencePrice : null) ?? quote?.previousClose ?? null
  // A future's change is measured from the previous settlement, a stock's from the previous close.
  const base = isFuture ? (quote?.previousSettlement ?? referencePrice) : stockBase
  const futuresClose = quote?.previousClose ?? (isNewDay ? snapshot.last_price : snapshot.prev_close)

  const change = base !== null && base > 0 ? price - base : null
  // The quote's own high wins outright. Without it, the snapshot's high of the same day takes
  // part, because the bars may not reach it.
  const high = quote?.high ?? Math.max(price, today.high ?? price, ...liveBars.map(bar => bar.high))
  const low = quote?.low ?? Math.min(price, today.low ?? price, ...liveBars.map(bar => bar.low))
  // The bars are summed last and for stocks only, since the check for missing minutes knows just
  // the stock timetable.
  const volume = quote?.cumulativeVolume ?? today.volume ?? (isFuture ? null : sessionVolume(liveBars, date))
  const amount = quote?.cumulativeAmount ?? today.amount ?? null
  // A future without a multiplier gets 0, which `ratio` turns into null, so no average price is
  // shown that is off by that factor. With 10, an amount of 210 and a volume of 2 give 210 / 2 /
  // 10 = 10.5.
  const multiplier = isFuture ? Math.max(0, snapshot.contract_multiplier ?? 0) : 1
  const vwap = ratio(ratio(amount, volume), multiplier)
  const openInterest = quote?.openInterest ?? null

  // Order matters: the old snapshot comes first and is overwritten. Share counts thus carry over
  // to a new day, while the limits and the settlement, read from `today`, become null. Open
  // interest of 520 after 500 adds 20 to the day's earlier change of 40, giving 60; on a new day
  // it is just 20.
  return {
    ...snapshot,
    ...valuationAt(price, snapshot),
    last_price: price,
    trading_date: date,
    date,
    as_of: asOf,
    source: sourceOf(quote),
    realtime: quote !== null && !quote.isClose && now >= asOf && now - asOf <= FRESH_MS,
    prev_close: isFuture ? futuresClose : base,
    previous_settlement: isFuture ? base : snapshot.previous_settlement,
    change,
    change_pct: ratio(change, base, 100),
    open: quote?.open ?? liveBars[0]?.open ?? today.open ?? null,
    high,
    low,
    volume,
    amount,
    vwap,
    average_price: vwap,
    amplitude: ratio(high - low, base, 100),
    settlement: today.settlement ?? null,
    limit_up: today.limit_up ?? null,
    limit_down: today.limit_down ?? null,
    open_interest: openInterest ?? today.open_interest ?? null,
    open_interest_change:
      openInterest !== null && snapshot.open_interest != null
        ? openInterest - snapshot.open_interest + (today.open_interest_change ?? 0)
        : (today.open_interest_change ?? null),
    volume_ratio: ratio(volume, snapshot.average_volume_5d),
    real_turnover_rate: ratio(volume, snapshot.free_float_shares, 100),
    turnover: ratio(volume, snapshot.float_shares, 100),
  }
}
