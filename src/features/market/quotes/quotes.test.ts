/*
 * Follows market data from raw values to what is shown: times, ticks and quotes are normalized,
 * quotes and replies are folded into a live day, and a snapshot is brought up to date. Clock texts
 * given to `at` mean 2025-05-14 in Beijing time unless they name another day. Most checks use
 * `toMatchObject`, so fields that a case doesn't name may hold anything.
 */
import { aBar, aQuote, at, FUTURE, STOCK } from '@test/support/market'
import { describe, expect, it } from 'vitest'
import type { Market, MarketBar, MarketSnapshot } from '@/services/api/records/market'
import { applyIntraday, applyLiveQuote, EMPTY_DAY, type LiveDay } from './liveDay'
import { liveQuoteSnapshot } from './liveQuoteSnapshot'
import { parseMarketTime } from './looseValues'
import { normalizeCloseQuote, normalizeQuote } from './marketQuote'
import { normalizeMarketTick } from './marketTick'
import { bookStatus } from './sources'
import type { MarketQuote } from './types'

// 01:30 at Z and 10:30 at +09:00 are both 09:30 in Beijing. In the last row, 2025-13-40 fits the
// pattern and fails only when the date is parsed.
it.each([
  [1_700_000_000, 1_700_000_000_000],
  ['1700000000000', 1_700_000_000_000],
  ['2025-05-14 09:30', at('09:30')],
  ['2025-05-14T09:30:01.5', at('09:30:01.500')],
  ['2025-05-14T01:30:00Z', at('09:30')],
  ['2025-05-14T10:30:00+09:00', at('09:30')],
  ...[0, false, '', 'soon', '2025-13-40 09:30'].map(value => [value, null]),
])('reads the time %j', (value, time) => expect(parseMarketTime(value)).toBe(time))

it('takes the first number for a tick, but the first key that is present for a quote', () => {
  // The tick passes over "n/a" and takes 3650.5. The quote stops at `lastPrice`, gets no price,
  // and survives only because `ask1` names a book.
  const record = { lastPrice: 'n/a', price: '3650.5', tickTime: 1_700_000_000, ask1: 3651 }
  expect(normalizeMarketTick({ data: record })).toMatchObject({ price: 3650.5, timestamp: 1_700_000_000_000 })
  expect(normalizeMarketTick({ lastPrice: '', price: 5 })).toBeNull()
  expect(normalizeQuote(record, 'stock', STOCK)).toMatchObject({ price: null, asks: { 0: { price: 3651 } } })
})

it.each([
  ['future', { tradingCode: 'RB2510' }, true],
  ['future', { tradingCode: 'RB2601' }, false],
  ['future', {}, false],
  ['stock', {}, true],
  ['stock', { symbol: '000001.SZ' }, false],
  ['stock', { tickTime: Date.now() + 600_000 }, false],
] as const)('%s quote with %j is accepted: %s', (market, fields, isAccepted) => {
  // `fields` comes last so that a case can replace the time. The last case lies ten minutes ahead
  // of the real clock, where one minute is allowed.
  const record = { tickTime: at('10:00'), lastPrice: 1, ...fields }
  expect(normalizeQuote(record, market, market === 'future' ? FUTURE : STOCK) !== null).toBe(isAccepted)
})

it('reads a closing quote of the contract, and only the book of one that has no time for its price', () => {
  const reply = { symbol: 'RB2510.SHF', last_price: 3150, previous_settlement: 3100, bids: [3149], bid_volumes: [7] }
  const read = (fields: object) => normalizeCloseQuote({ ...reply, ...fields }, 'future', FUTURE)
  expect(read({ updated_at: '2025-05-14 15:00:03' })).toMatchObject({
    price: 3150,
    previousSettlement: 3100,
    isClose: true,
  })
  // `close_time` is no time for the price, so the 3150 is given up and the book alone is kept.
  expect(read({ close_time: '2025-05-14 15:00' })).toMatchObject({
    price: null,
    bids: { 0: { price: 3149, volume: 7 } },
  })
  // A future is matched by its contract code, and the instrument's own symbol is not that code.
  expect(read({ symbol: FUTURE.symbol, updated_at: at('15:00') })).toBeNull()
})

describe('the live day', () => {
  const of = { market: 'stock', instrument: STOCK } as const
  // Applies the quotes in the order given, with the clock fixed at 10:00 on the next day, so that
  // quotes of both days are in the past.
  const fold = (day: LiveDay, ...quotes: MarketQuote[]) =>
    quotes.reduce((held, quote) => applyLiveQuote(held, quote, of, at('05-15 10:00')), day)
  const reply = { trading_date: '2025-05-14', bars: [aBar('09:31', 10)] }
  const opened = applyIntraday(EMPTY_DAY, reply, of)

  it('keeps a live high that a later reply has missed', () => {
    // The second quote brings the price back to 10. The 10.5 is then held by `extremes`, from
    // which it is put back into the reply's bar.
    const day = fold(opened, aQuote('09:30:40', 10.5), aQuote('09:30:41', 10))
    expect(applyIntraday(day, reply, of).minuteBars).toMatchObject([{ high: 10.5, close: 10 }])
  })

  it.each([
    ['computed before the last tick keeps the price of the tick', 120, 10.5],
    ['with more trades brings its own price', 180, 10.45],
  ])('a reply %s', (_, volume, close) => {
    // The quote lies inside the minute that ends at 09:31, so volumes decide. Its 150 beats a
    // reply of 120 and loses to one of 180.
    const day = fold(opened, aQuote('09:30:40', 10.5, { volume: 150 }))
    const later = { ...reply, bars: [aBar('09:31', 10.45, { volume })] }
    expect(applyIntraday(day, later, of).minuteBars).toMatchObject([{ close, volume: Math.max(volume, 150) }])
  })

  it.each(['09:25', '11:45', '15:10'])('a price told at %s, outside the sessions, makes no minute', time => {
    // The price is still held as the live quote; only the minute bars stay empty, also when the
    // quote meets the reply afterwards.
    const day = fold(EMPTY_DAY, aQuote(time, 11, { volume: 5 }))
    expect([day.liveQuote?.price, day.minuteBars]).toEqual([11, []])
    expect(applyIntraday(day, reply, of).minuteBars).toEqual(reply.bars)
  })

  it('orders price and book apart, and drops a quote from the future', () => {
    // The second quote is 5 s older than the first, so its price is refused, but it is the first
    // with a book. The third is 6 s ahead of the clock, where 5 s are allowed.
    const day = fold(opened, aQuote('09:30:50', 10.2), aQuote('09:30:45', 9, { bid1: 9 }), aQuote('05-15 10:00:06', 11))
    expect([day.liveQuote?.price, day.bookQuote?.bids[0].price]).toEqual([10.2, 9])
  })

  it('starts over on a new date and never goes back', () => {
    expect(fold(opened, aQuote('05-15 09:30:01', 11)).minuteBars).toMatchObject([{ timestamp: at('05-15 09:31') }])
    expect(fold(opened, aQuote('05-13 14:00', 9))).toEqual(opened)
    // `toBe` asks for the same object: an older reply must not even produce a copy.
    expect(applyIntraday(opened, { trading_date: '2025-05-13', bars: [] }, of)).toBe(opened)
  })

  it("keeps yesterday's reply out of a day that the socket has begun", () => {
    // At 09:25 there is no minute yet, so the new day has an empty line, which yesterday's reply
    // must not fill.
    const day = fold(opened, aQuote('05-15 09:25:01', 11))
    expect(applyIntraday(day, reply, of).minuteBars).toEqual(day.minuteBars)
  })
})

describe('the snapshot, brought up to date', () => {
  const SNAPSHOT: MarketSnapshot = {
    ...{ trading_date: '2025-05-14', as_of: at('09:31:10'), last_price: 10, prev_close: 9, high: 12, volume: 150 },
    ...{ limit_up: 11, pe_ttm: 20, dividend_yield_ttm: 2.2, float_shares: 1e4, total_shares: 2e4 },
  }
  // The last bar ends at 09:32, so a quote of 09:31:20 lies in the running minute and has to agree
  // with its close of 11 to count.
  const BARS = [aBar('09:31', 10), aBar('09:32', 11)]
  const YESTERDAY = { trading_date: '2025-05-13' }
  interface Case {
    snapshot?: MarketSnapshot
    quote?: MarketQuote
    bars?: MarketBar[]
    market?: Market
    now?: string
  }

  // In the first case the base is 10, so 11 is a change of 10 %. The average price is 2100 / 200 =
  // 10.5, the turnover 200 of 10,000 shares or 2 %, and the market value 11 × 20,000. The high of
  // 12 comes from the snapshot.
  it.each<[string, Case, MarketSnapshot]>([
    [
      'a live quote moves all that follows from the price',
      { quote: aQuote('09:31:20', 11, { volume: 200, amount: 2100 }) },
      {
        realtime: true,
        change_pct: 10,
        vwap: 10.5,
        high: 12,
        turnover: 2,
        pe_ttm: 22,
        dividend_yield_ttm: 2,
        total_market_cap: 22e4,
      },
    ],
    [
      'it is live for 15 s',
      { quote: aQuote('09:31:20', 11), now: '09:31:36' },
      { realtime: false, source: 'websocket' },
    ],
    [
      'the bar wins over a quote that it has overtaken',
      { quote: aQuote('09:31:20', 10.9) },
      { last_price: 11, source: 'intraday', as_of: at('09:32'), volume: 150 },
    ],
    [
      'a closing quote is never live',
      { quote: { ...aQuote('09:31:20', 11), isClose: true } },
      { realtime: false, source: 'close_quote' },
    ],
    ['a newer snapshot stays', { quote: aQuote('09:31:05', 11) }, { last_price: 10, prev_close: 9 }],
    ['so does one of a later day', { snapshot: { trading_date: '2025-05-15' } }, { last_price: 10 }],
    [
      'a new day keeps nothing of the old',
      { snapshot: YESTERDAY },
      { limit_up: null, high: 11, volume: 200, prev_close: 10 },
    ],
    ['minutes with a gap give no volume', { snapshot: YESTERDAY, bars: BARS.slice(1) }, { volume: null }],
    [
      "a future's new day begins at the old last price",
      {
        market: 'future',
        snapshot: { ...YESTERDAY, open_interest: 500, open_interest_change: 40, contract_multiplier: 10 },
        quote: aQuote('09:31:20', 11, { preSettlement: 8, openInterest: 520, volume: 2, amount: 210 }),
      },
      { prev_close: 10, previous_settlement: 8, change: 3, open_interest_change: 20, vwap: 10.5 },
    ],
    [
      "a future's open interest goes on from the day's earlier change",
      {
        market: 'future',
        snapshot: { open_interest: 500, open_interest_change: 40 },
        quote: aQuote('09:31:20', 11, { openInterest: 520 }),
      },
      { open_interest: 520, open_interest_change: 60 },
    ],
  ])('%s', (_, { snapshot, quote = null, bars = BARS, market = 'stock', now = '09:31:21' }, expected) => {
    // A case's snapshot is laid over the common one, so it names only what differs. The reference
    // price of 10 takes the place of the snapshot's `prev_close` of 9, which shows whether a
    // snapshot was updated or returned as it was.
    const record = liveQuoteSnapshot({ ...SNAPSHOT, ...snapshot }, quote, bars, '2025-05-14', 10, market, at(now))
    expect(record).toMatchObject(expected)
  })
})

// Both ends belong to the live span: 5 s before the book's time and 15 s after it are live, one
// second further is not.
it.each([
  ['09:59:54', '最近报价（非实时）'],
  ['09:59:55', '实时盘口'],
  ['10:00:15', '实时盘口'],
  ['10:00:16', '最近报价（非实时）'],
])('at %s a book of 10:00 is %s', (now, status) => expect(bookStatus(aQuote('10:00', 1), true, at(now))).toBe(status))
