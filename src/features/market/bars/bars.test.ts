/*
 * Checks how live quotes become minute bars, how those are carried into longer bars, and how
 * turnover and the average price follow from them. The calendar cases come first, because the
 * labels they fix decide which bar a trade or a minute lands in. Unless a case overrides it, a bar
 * has a volume of 100 and a turnover of 100 times its price, which the expected sums rely on.
 */
import { aBar, aQuote, at, FUTURE, STOCK } from '@test/support/market'
import { expect, it } from 'vitest'
import type { MarketBar, MarketPeriod } from '@/services/api/records/market'
import { minuteBarTime, periodBarTime, tradingDateOf } from './calendar'
import { applyTickToMinuteBars } from './minuteBars'
import { mergePeriodBars } from './periodBars'
import { barTurnover, cumulativeVwap } from './turnover'

// 2025-05-16 is a Friday. From 20:45 a future trades for the next day, a Saturday, which moves on
// to Monday the 19th; a stock keeps its calendar date even on a Saturday.
it.each([
  ['05-16 20:44', 'future', '2025-05-16'],
  ['05-16 20:45', 'future', '2025-05-19'],
  ['05-17 01:00', 'future', '2025-05-19'],
  ['05-17 21:00', 'stock', '2025-05-17'],
] as const)('%s trades %s for %s', (time, market, date) => expect(tradingDateOf(at(time), market)).toBe(date))

// A minute is labelled by its end, except that a session's last minute keeps its own label. With
// the usual stock hours 10:15:01 would give 10:16; the hours passed in make 10:15 an end.
it.each([
  ['09:30:15', undefined, '09:31'],
  ['15:00:30', undefined, '15:00'],
  ['10:15:01', '9:00 - 10:15', '10:15'],
])('a trade at %s (%s) is in the minute %s', (time, hours, label) => {
  expect(minuteBarTime(at(time), 'stock', hours)).toBe(at(label))
})

// The 60-minute label is rounded up and then capped at the session's end: 10:05 gives 11:00, cut
// to 10:15, and 02:10 gives 03:00, cut to 02:30. At 23:30 the session ends only tomorrow, so
// midnight stands.
it.each([
  ['09:31', '15m', '09:45'],
  ['10:05', '60m', '10:15'],
  ['23:30', '60m', '05-15 00:00'],
  ['02:10', '60m', '02:30'],
  ['05-16 22:00', '1d', '05-19 00:00'],
] as const)("a future's minute %s is in the %s bar %s", (time, period, label) => {
  expect(periodBarTime(at(time), period, 'future', FUTURE)).toBe(at(label))
})

// Both totals are known, so a stock day held from 09:31 gets 160 - 100 = 60 and 1700 - 1000 = 700.
// Otherwise only the growth between the quotes counts, 10 and 110, and 61 seconds between them is
// too long to assign it to one minute.
it.each([
  ['a whole stock day gives the rest of the totals', 'stock', '09:31', '09:30:00', { volume: 60, turnover: 700 }],
  ['a part of one gives their growth', 'stock', '09:40', '09:40:00', { volume: 10, turnover: 110 }],
  ['so does a future', 'future', '09:31', '09:40:00', { volume: 10, turnover: 110 }],
  ['but not over more than a minute', 'future', '09:31', '09:39:29', { volume: null, turnover: null }],
] as const)('volume of a new minute: %s', (_, market, firstBar, previousTime, traded) => {
  const previous = aQuote(previousTime, 10, { volume: 150, amount: 1590 })
  const quote = aQuote('09:40:30', 11, { volume: 160, amount: 1700 })
  const [, bar] = applyTickToMinuteBars([aBar(firstBar, 10)], quote, previous, market, STOCK)
  expect(bar).toEqual(aBar('09:41', 11, traded))
})

// 13:10 lies in the midday break of the usual futures hours, so only a grown volume between two
// close quotes shows that trading goes on.
it.each([
  ['a trade', '13:10:01', 1100, 1],
  ['no price told again', '13:10:01', 1000, 0],
  ['none after a gap', '11:00:00', 1100, 0],
])('takes %s of a future that tells no hours, outside the usual ones', (_, time, volume, count) => {
  const [before, quote] = [aQuote(time, 10, { volume: 1000 }), aQuote('13:10:02', 10, { volume })]
  expect(applyTickToMinuteBars([], quote, before, 'future', FUTURE)).toHaveLength(count)
})

// The two bars already account for the whole amount, so the new one adds nothing and the average
// stays 2000.3 / 200 = 10.0015.
it('goes on with the average over a minute that begins without a trade', () => {
  const earlier = [aBar('09:31', 10, { turnover: 1000.1 }), aBar('09:32', 10, { turnover: 1000.2 })]
  const quote = aQuote('09:32:01', 10, { volume: 200, amount: 2000.3 })
  const bars = applyTickToMinuteBars(earlier, quote, quote, 'stock', STOCK)
  expect(bars[2]).toMatchObject({ volume: 0, turnover: 0 })
  expect(cumulativeVwap(bars)[2].vwap).toBeCloseTo(10.0015, 10)
})

const LOADED = { open: 9, low: 8, volume: 500, turnover: 4500 }
const MERGED = { ...LOADED, high: 12 }

// The loaded 5m and 1w volumes stay, but the day's 1 gives way to the live 100 + 100 = 200, and
// its turnover to 1200 + 1100 = 2300. A month without a loaded bar is begun from the live minutes
// and marked partial, with no volume claimed.
it.each<[MarketPeriod, MarketBar[], MarketBar]>([
  ['5m', [aBar('09:35', 10, LOADED)], aBar('09:35', 11, MERGED)],
  ['1d', [aBar('15:00', 10, { ...LOADED, volume: 1 })], aBar('15:00', 11, { ...MERGED, volume: 200, turnover: 2300 })],
  ['1w', [aBar('05-12 00:00', 10, LOADED)], aBar('05-12 00:00', 11, MERGED)],
  ['1M', [], aBar('05-01 00:00', 11, { open: 12, high: 12, volume: null, turnover: null, partial: true })],
])('carries live minutes into the %s bar', (period, loaded, expected) => {
  const earlier = aBar('04-01 00:00', 7)
  const live = [aBar('09:31', 12), aBar('09:32', 11)]
  expect(mergePeriodBars([earlier, ...loaded], live, period, 'stock', STOCK)).toEqual([earlier, expected])
})

// The second bar has turnover without volume, so the sound third bar gets no average either. The
// estimate is 5 × 10 × 10 = 500, and a null factor leaves no value.
it('ends the average at a bar that contradicts itself, and estimates a missing turnover', () => {
  const bars = [aBar('09:31', 10), aBar('09:32', 10, { volume: 0 }), aBar('09:33', 11)]
  expect(cumulativeVwap(bars)).toEqual([{ vwap: 10 }, {}, {}])
  const bare = aBar('09:31', 5, { volume: 10, turnover: 0 })
  expect([barTurnover(bare, 10), barTurnover(bare, null)]).toEqual([
    { value: 500, estimated: true },
    { estimated: false },
  ])
})
