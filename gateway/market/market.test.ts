/*
 * Checks that the market replies agree with each other for a stock after its close and for a
 * future over a weekend. The clock is stopped first, so the intraday bars, the snapshot and the
 * klines are all read at one moment.
 */
import { lendCredential, useGateway } from '@test/support/gateway'
import { at } from '@test/support/market'
import { expect, it } from 'vitest'
import { mergePeriodBars } from '@/features/market/bars/periodBars'
import { marketApi } from '@/services/api/operations/market'
import { marketTimeText } from '../core/time'

const gateway = useGateway({ sampleData: false })

// The future's row stands on a Saturday but expects Monday's date: Monday's night session already
// ran on Friday evening and ended at 02:30.
it.each([
  ['stock', '600519.SH', '05-14 15:30', '2025-05-14', '10:00 11:00 11:30 14:00 15:00'],
  ['future', 'AU_DOMINANT.SHFE', '05-17 12:00', '2025-05-19', '22:00 23:00 00:00 01:00 02:00 02:30'],
] as const)('tells one story of a %s in every reply', async (market, symbol, time, date, hourLabels) => {
  lendCredential(gateway)
  gateway.market.setClock(at(time))
  const [instrument] = (await marketApi.instruments(market, { q: symbol, offset: 0, limit: 1 })).items
  const { bars, trading_date } = await marketApi.intraday(market, symbol)
  const { last_price, volume } = await marketApi.snapshot(market, symbol)
  expect(trading_date).toBe(date)
  // Index 159 is the newest of 160 bars, the unfinished or just finished day itself.
  expect((await marketApi.klines(market, symbol, '1d'))[159]).toMatchObject({ close: last_price, volume })

  // Live minutes must land in the loaded bars, not beside them.
  for (const period of ['1m', '5m', '15m', '60m', '1d', '1w', '1M'] as const) {
    const loaded = await marketApi.klines(market, symbol, period)
    const merged = mergePeriodBars(loaded, bars, period, market, instrument)
    // Merging may add older bars in front, so only the tail is compared. A minute labelled
    // differently from its loaded bar would show up as an extra or changed one.
    expect(merged.slice(-loaded.length), period).toEqual(loaded)
  }
  const hours = (await marketApi.klines(market, symbol, '60m')).map(bar => marketTimeText(bar.timestamp).slice(11, 16))
  expect(hours.join(' ').endsWith(hourLabels)).toBe(true)
})
