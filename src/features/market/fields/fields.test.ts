/*
 * Checks how market figures turn into display text, first as single numbers, then as fields with
 * their units, then as whole rows. The tables feed one input per case to a formatter, while the
 * row tests build a summary, a context item or an order book. Rows are compared as joined text or
 * by position, so their order counts too.
 */
import { aQuote } from '@test/support/market'
import { expect, it } from 'vitest'
import { formatMarketDecimal, formatMarketField } from './fieldText'
import { bookRows, contextItemRow, marketSummaryRows } from './rows'

// 1.005 gives "1" because the nearest double lies just under it and rounds to 1.00, whose zeros
// are then dropped; 0.125 is exact and rounds up.
it.each([
  [1234567.891, '1,234,567.89'],
  [0.125, '0.13'],
  [1.005, '1'],
  [-0.001, '-0'],
  [1e22, '10,000,000,000,000,000,000,000'],
])('writes %d as %s', (value, text) => expect(formatMarketDecimal(value)).toBe(text))

// A stock's volume comes in shares and is shown in lots of 100, so 1,234,567 becomes 1.23万手, while
// a future's is already in lots.
it.each([
  [1_234_567, 'volume', 'stock', '1.23万手'],
  [1_234_567, 'volume', 'future', '123.46万手'],
  [1e9, 'total_shares', 'stock', '10.00亿股'],
  [1.234, 'change_pct', 'stock', '+1.23%'],
  [0.456, 'turnover', 'stock', '0.46%'],
  [1.2, 'last_price', 'etf', '1.200'],
  [3650.5, 'last_price', 'future', '3650.5'],
  [true, 'has_night_session', 'future', '是'],
  [null, 'open', 'stock', '—'],
] as const)('writes %s as the %s of a %s', (value, key, market, text) => {
  expect(formatMarketField(value, key, market)).toBe(text)
})

it('lists every primary figure, and of the further ones those that are known', () => {
  // A stock has twelve primary figures, so slice(11) keeps the last of them plus the further ones;
  // the null pe_ttm is dropped.
  const rows = marketSummaryRows({ pb: 1.5, pe_ttm: null }, 'stock', true)
  expect(rows.slice(11).map(row => row.label + row.value)).toEqual(['实际换手率—', '市净率1.5'])
})

it.each([
  [{ key: 'pledge', value: 0.1234, value_unit: 'ratio', date: '2024-05-01T00:00:00' }, '股权质押|0.12%||2024-05-01'],
  [
    { value: 123_456, value_unit: 'currency', text: '净买入', ratio: 2.5, change: -2e4 },
    '其他资料|12.3456万 CNY|−2万|净买入 · 比例：2.5%',
  ],
  [{ key: 'constructor', text: '正常' }, '其他资料|正常||'],
])('shows the context item %j', (item, text) => {
  const { label, value, change, detail } = contextItemRow(item, 0)
  expect([label, value, change, detail].join('|')).toBe(text)
})

it('writes all prices of a book alike, and no amounts for a future without a multiplier', () => {
  const book = aQuote('10:00', 10, { asks: [10.125, 10.13], ask_volumes: [1000] })
  // The asks are reversed, so index 4 of the five levels is the best one: 10.125 × 1000 × 10 =
  // 101,250, shown as 10.13万.
  const best = (...rest: [multiplier: number | undefined, unit: 'amount']) => bookRows(book, 'future', ...rest).asks[4]
  expect(bookRows(book, 'stock', undefined, 'volume').asks.slice(3)).toMatchObject([
    { label: '卖2', price: '10.130', quantity: '—' },
    { label: '卖1', price: '10.125', quantity: '10手' },
  ])
  expect([best(10, 'amount').quantity, best(undefined, 'amount').quantity]).toEqual(['10.13万', '—'])
})
