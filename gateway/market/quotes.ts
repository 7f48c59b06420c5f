/** A tape as the market API and the broker tell it. */
import type { MarketSnapshot } from '../../src/services/api/records/market'
import { addDays } from '../core/time'
import { dailyBars, roundToTick } from '../prices/history'
import { dominantContract } from '../prices/instrumentRoutes'
import type { Instrument } from '../prices/instruments'
import { seedOf, uniform } from '../prices/random'
import type { Tape } from './tape'

/**
 * Numbered from 1, the best price; the count is also reported as the depth.
 */
const LEVELS = [1, 2, 3, 4, 5]
/** The closing auction is reported a moment after the bell. */
const CLOSE_REPORT_MS = 3000

/**
 * Futures are addressed by product, other instruments by symbol. Publishing and the check for
 * subscribers both use this, so a changed format has to suit the clients too.
 */
export function topicOf({ market, product, symbol }: Instrument): string {
  return `/topic/liveData/${market}_tick_${product ?? symbol}`
}

/** A figure of the company or the contract, the same at every start. */
export function trait({ symbol }: Instrument, name: string, from: number, to: number): number {
  // The draw depends on name and symbol alone. Between 8 and 35 a draw of 0.5 gives 21.5, and
  // another name gives the same instrument an independent figure.
  return from + (to - from) * uniform(seedOf(`${name} ${symbol}`), 0)
}

/** A future's quotes name the contract, not the continuous symbol. */
const codeOf = (instrument: Instrument) => (instrument.product ? dominantContract(instrument) : instrument.symbol)

/**
 * The time of the last trade seeds the volumes, so the book holds still until the next trade. The
 * best bid is the last price itself and the best ask one tick above it. Squaring the draw favours
 * small orders: 0.5 gives 155 lots, or 15,500 shares of a stock. Asks and bids use places of
 * opposite sign to get different draws.
 */
function bookOf({ instrument, total, lastTradeAt }: Tape) {
  const lot = instrument.market === 'future' ? 1 : 100
  const priceAt = (ticks: number) => roundToTick(total.close + ticks * instrument.tick, instrument)
  const volumeAt = (place: number) => lot * Math.ceil(5 + 600 * uniform(lastTradeAt % 1e9, place) ** 2)
  return {
    asks: LEVELS.map(level => priceAt(level)),
    bids: LEVELS.map(level => priceAt(1 - level)),
    ask_volumes: LEVELS.map(level => volumeAt(level)),
    bid_volumes: LEVELS.map(level => volumeAt(-level)),
  }
}

/**
 * Needs a tape with at least one trade, since the total of no minutes throws. The routes meet this
 * by choosing a day whose first session has started.
 */
function dayFigures({ total, day }: Tape) {
  const { open, high, low, close, volume, turnover } = total
  return { trading_date: day, last_price: close, open, high, low, volume, amount: turnover }
}

/**
 * The change follows the day's volume, so it grows as trades are played: 100,000 traded at a share
 * of 0.01 add 1,000 to the fixed starting interest.
 */
function openInterestOf({ instrument, total }: Tape) {
  const change = Math.round(total.volume * trait(instrument, 'opening', -0.02, 0.03))
  return { open_interest: Math.round(trait(instrument, 'interest', 2e5, 18e5)) + change, open_interest_change: change }
}

/**
 * The socket's names differ from the API's, so the price and date are taken out of the shared
 * figures and renamed; the rest passes through unchanged.
 */
export function tickOf(tape: Tape) {
  const { instrument, previousClose, lastTradeAt } = tape
  const { last_price: lastPrice, trading_date: tradingDate, ...figures } = dayFigures(tape)
  const own = instrument.product
    ? {
        tradingCode: codeOf(instrument),
        preSettlement: previousClose,
        openInterest: openInterestOf(tape).open_interest,
      }
    : { symbol: instrument.symbol }
  return { ...own, tickTime: lastTradeAt, tradingDate, lastPrice, preClose: previousClose, ...figures, ...bookOf(tape) }
}

/**
 * Meant for a tape played past its close, as the close time is reported whatever was traded.
 * Without a product the previous settlement is undefined and drops out of the JSON.
 */
export function closeQuoteOf(tape: Tape) {
  const { instrument, previousClose, closesAt } = tape
  return {
    symbol: codeOf(instrument),
    updated_at: closesAt + CLOSE_REPORT_MS,
    previous_close: previousClose,
    previous_settlement: instrument.product && previousClose,
    depth: LEVELS.length,
    ...dayFigures(tape),
    ...bookOf(tape),
  }
}

/**
 * The settlement stays null until the last session ends and then equals the last price.
 */
function futuresFigures(tape: Tape, now: number): MarketSnapshot {
  const { instrument, previousClose, total } = tape
  return {
    ...openInterestOf(tape),
    previous_settlement: previousClose,
    settlement: now >= tape.closesAt ? total.close : null,
    contract_multiplier: instrument.multiplier,
    trading_code: codeOf(instrument),
    trading_hours: instrument.tradingHours,
    has_night_session: true,
  }
}

/**
 * The share count is a drawn worth divided by the base price: a large company with a draw of 2 and
 * a base price of 100 has 4 billion shares. A fund gets these counts and no company figures.
 */
function listedFigures({ instrument, total, day }: Tape): MarketSnapshot {
  const { basePrice, size, market } = instrument
  const shares = Math.round((trait(instrument, 'worth', 1, 3) * (size === 'large' ? 2e11 : 2e10)) / basePrice)
  const counts = { total_shares: shares, float_shares: shares * 0.85, free_float_shares: shares * 0.5 }
  if (market === 'etf') return counts

  // Earnings come from the base price and ignore trading, while the ratios below divide the
  // current price. With a base price of 100 and a draw of 20, earnings are 5, and a price of 110
  // makes the ratio 22.
  const earnings = basePrice / trait(instrument, 'earnings', 8, 35)
  const bookValue = earnings * trait(instrument, 'book', 5, 12)
  const dividend = earnings * trait(instrument, 'payout', 0.1, 0.5)
  return {
    ...counts,
    eps_ttm: earnings,
    bps: bookValue,
    dividend_ttm: dividend,
    pe_ttm: total.close / earnings,
    pe_static: total.close / (earnings * 0.93),
    ps_ttm: total.close / (earnings * 7),
    pb: total.close / bookValue,
    roe_ttm: (100 * earnings) / bookValue,
    dividend_yield_ttm: (100 * dividend) / total.close,
    factor_date: day,
  }
}

export function snapshotOf(tape: Tape, now: number): MarketSnapshot {
  const { instrument, previousClose, total, day } = tape
  // Twenty calendar days leave room for weekends and holidays around five trading days. Today is
  // left out, as its volume is still growing, and the average divides by the number of bars found.
  const lastWeek = dailyBars(instrument, addDays(day, -20), addDays(day, -1)).slice(-5)
  const change = total.close - previousClose
  return {
    ...dayFigures(tape),
    as_of: tape.lastTradeAt,
    prev_close: previousClose,
    change,
    change_pct: (100 * change) / previousClose,
    limit_up: roundToTick(previousClose * 1.1, instrument),
    limit_down: roundToTick(previousClose * 0.9, instrument),
    average_volume_5d: lastWeek.reduce((sum, bar) => sum + bar.volume, 0) / lastWeek.length,
    ...(instrument.product ? futuresFigures(tape, now) : listedFigures(tape)),
  }
}
