/*
 * Checks the invented prices through the daily bars: which days have one, whether each could have
 * been traded, and whether the past holds still as time goes on. The last test moves the clock, so
 * the real one is put back after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { addDays, marketDay } from '../core/time'
import { tradingDays } from './calendar'
import { dailyBars } from './history'
import { Instruments } from './instruments'

afterEach(() => void vi.useRealTimers())

it('rests on weekends and holidays', () => {
  // The festival week runs from Friday the 9th to the 15th, and the 17th and 18th are a weekend.
  const days = dailyBars(Instruments[0], '2024-02-08', '2024-02-19').map(bar => bar.day)
  expect(days).toEqual(['2024-02-08', '2024-02-16', '2024-02-19'])
})

it('gives every instrument bars that could have been traded', () => {
  const faulty = Instruments.flatMap(instrument =>
    dailyBars(instrument, '2023-01-01').filter(({ open, high, low, close, volume }, index, bars) => {
      // The first bar has no predecessor in the period and is measured against its own close.
      const previous = bars[index - 1]?.close ?? close
      const isInOrder = low > 0 && low <= Math.min(open, close) && high >= Math.max(open, close) && volume > 0
      return !isInOrder || high > previous * 1.1 || low < previous * 0.9
    }),
  )
  expect(faulty).toEqual([])
})

it('grows with the days and never changes its past', () => {
  const before = dailyBars(Instruments[0])
  expect(tradingDays()[before.length - 1] <= marketDay()).toBe(true)
  // Two weeks are longer than any rest of the market, so at least one trading day is added and the
  // series are made anew.
  vi.setSystemTime(addDays(marketDay(), 14))
  const after = dailyBars(Instruments[0])
  expect(after.length).toBeGreaterThan(before.length)
  expect(after.slice(0, before.length)).toEqual(before)
})
