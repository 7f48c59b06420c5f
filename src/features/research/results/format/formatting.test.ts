/*
 * Pins down how research results are written: numbers, amounts of money, times, trade sides,
 * statuses and series colours. Most cases are tables of an input and its exact text, and many
 * cover input that can't be read, which is either shown as it came or replaced by a dash. The
 * formatters differ on purpose-built details such as rounding and signs, so a change in one
 * shouldn't be copied to another unchecked.
 */
import { expect, it } from 'vitest'
import { seriesNameColors } from './colors'
import { lastNumber } from './looseValues'
import {
  formatNumberText,
  formatPlainNumber,
  formatYuanGrouped,
  percentPointsText,
  type NumberTextOptions,
} from './numberText'
import { beijingDay, formatBeijingDateTime, formatResearchTime } from './researchTime'
import { formatResearchValue } from './researchValue'
import { runStatusLabel } from '../runStatus'
import { tradeSideLabel } from './tradeSide'

// Rounding follows the decimal spelling: 1.005 gives 1.01, although the stored double lies just
// below it, and halves go away from zero. Commas are dropped only where they group thousands, so
// '12,34.567891' stays text. A request for 21 digits falls back to four.
it.each<[unknown, NumberTextOptions, string]>([
  [null, {}, '—'],
  ['abc', {}, 'abc'],
  [NaN, {}, '—'],
  [' 1,234.5 ', {}, ' 1,234.5 '],
  ['1,234.567891', {}, '1234.5679'],
  ['12,34.567891', {}, '12,34.567891'],
  [1.005, { fractionDigits: 2 }, '1.01'],
  [999.99996, {}, '1000'],
  [0.00005, { fractionDigits: 4 }, '0.0001'],
  [5e-7, { fractionDigits: 6 }, '0.000001'],
  [-2.5, { fractionDigits: 0 }, '-3'],
  [0.4, { fractionDigits: 0 }, '0'],
  [1e21, {}, '1000000000000000000000'],
  [1e-7, {}, '0'],
  [1.23456, { fractionDigits: 21 }, '1.2346'],
  [0.1234, { percent: true }, '12.34%'],
  [0.12, { percent: true, fractionDigits: 2 }, '12.00%'],
  ['12.3456789%', { percent: true }, '12.3457%'],
  [1e308, { percent: true }, '1e+308'],
  [-0.00004, { fractionDigits: 2 }, '0.00'],
  [-0.00004, { fractionDigits: 2, preserveNegativeSign: true }, '-0.00'],
  ['-0', { fractionDigits: 2, preserveNegativeSign: true }, '-0.00'],
])('writes the number %j with %j as %j', (value, options, text) => {
  expect(formatNumberText(value, options)).toBe(text)
})

it('keeps the rounding and the sign of each kind of amount apart', () => {
  // Trailing zeros are dropped here, and the sign stays even when the figure rounds to zero.
  expect([1234.5, 0.125, -0.001, 1000].map(formatPlainNumber)).toEqual(['1,234.5', '0.13', '-0', '1,000'])
  // In yuan 1.005 gives 1.00, unlike in formatNumberText. '0x10' is refused, though Number() would
  // read it as 16.
  expect([-1234.5, 1.005, -0.001, '0x10'].map(formatYuanGrouped)).toEqual(['-¥1,234.50', '¥1.00', '-¥0.00', '—'])
  // A ratio is multiplied by 100, while text with a percent sign is already in points and only
  // loses the sign.
  expect([0.1234, '5.5%', null].map(percentPointsText)).toEqual(['12.34', '5.5', null])
})

it('finds the number of a chart datum', () => {
  expect([5, ' 5 ', { value: 5 }, [1, 5], { value: [1, '5'] }].map(lastNumber)).toEqual([5, 5, 5, 5, 5])
  // Number() turns true into 1, and a blank or an empty list into 0, so a bare conversion would
  // draw points for these.
  expect([true, ' ', {}, [], [{}], 'Infinity'].map(lastNumber)).toEqual(Array(6).fill(null))
})

// A time with a zone is moved to UTC+8: 09:30 at -05:00 is 14:30 UTC and thus 22:30. One without a
// zone keeps its clock time, and a day that doesn't exist comes back unchanged.
it.each<[unknown, string]>([
  ['2024-01-02', '2024/01/02'],
  ['20240102', '2024/01/02 00:00:00'],
  ['2024-01-02 09:30', '2024/01/02 09:30:00'],
  ['2024-01-01T16:00:00.123456Z', '2024/01/02 00:00:00'],
  ['2024-01-02T09:30:00-0500', '2024/01/02 22:30:00'],
  [1704124800000, '2024/01/02 00:00:00'],
  [1e30, '1e+30'],
  ['2024-02-30', '2024-02-30'],
  [undefined, '—'],
])('shows the market time %j as %j', (value, text) => {
  expect(formatResearchTime(value)).toBe(text)
})

it("reads a time without a zone as UTC in the server's stamps only", () => {
  // Read as UTC, 20:02:03 plus eight hours falls on the next day. The line below reads the same
  // text as Beijing time, so its day stays.
  expect(formatBeijingDateTime('2024-01-02 20:02:03')).toBe('2024-01-03 04:02:03')
  expect(beijingDay('2024-01-02 20:02:03')).toBe('2024-01-02')
  expect(formatBeijingDateTime('2024-01-02T01:02:03+08:00')).toBe('2024-01-02 01:02:03')
  expect(formatBeijingDateTime(1704124800000)).toBe('')
})

// For futures the label joins side and offset, so a short with `close_today` reads 卖平. Without an
// offset the text sent is kept, but it still gets a tone.
it.each<[object, string | null, string, string?]>([
  [{ side: 'BUY' }, 'stock', '买入', 'positive'],
  [{ side: 'buy', offset: 'open' }, 'future', '买开', 'positive'],
  [{ direction: 'short', offset: 'close_today' }, 'future', '卖平', 'negative'],
  [{ side: '买平', market: '期货' }, null, '买平', 'positive'],
  [{ side: 'sell' }, 'future', 'sell', 'negative'],
  [{ direction: '多頭' }, 'stock', '多頭', 'positive'],
  [{ side: 'hold' }, 'stock', 'hold', undefined],
  [{}, 'stock', '—', undefined],
])('names the side of %j in %s', (trade, market, label, tone) => {
  expect(tradeSideLabel(trade, market)).toEqual({ label, tone })
})

// The key decides whether a number is a percentage. Text that already has its percent sign is not
// scaled again.
it.each<[unknown, string, string]>([
  [0.1, 'total_return', '10.00%'],
  ['10%', 'total_return', '10%'],
  [12.345678, 'maxDrawdown', '12.3457'],
  [true, 'win_rate', 'true'],
  [[1, 2], 'total_return', '[1,2]'],
  [Infinity, 'sharpe', '—'],
])('shows %j under %s as %j', (value, key, text) => {
  expect(formatResearchValue(value, key)).toBe(text)
})

it('shows an unknown status as it came, even one that every object has', () => {
  // 'constructor' is inherited by every plain object, so a lookup that isn't limited to own keys
  // would return a function here.
  expect(['running', 'constructor', null].map(runStatusLabel)).toEqual(['执行中', 'constructor', '—'])
})

it('colours a series by its name, and by its place only when it has none', () => {
  // The constant is the 32-bit FNV-1a hash of 'a', taken as unsigned before the remainder.
  expect(seriesNameColors(['a'])).toEqual([`hsl(${0xe40c292c % 360}, 60%, 58%)`])
  expect(seriesNameColors([''])).toEqual(seriesNameColors(['0']))
})

// The gap is the smaller of 30 and 180 divided by the number of names: 180 / 6 = 30, and 180 / 90
// = 2.
it.each([
  [6, 30],
  [90, 2],
])('keeps the hues of %i numbered series %i degrees apart', (count, gap) => {
  const colors = seriesNameColors(Array.from({ length: count }, (_, index) => `trial-${index}`))
  const hues = colors.map(color => parseInt(color.slice(4))).sort((a, b) => a - b)
  // The last hue is compared with the first one plus 360, because the circle closes there.
  const gaps = hues.map((hue, index) => (hues[index + 1] ?? hues[0] + 360) - hue)
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(gap)
})
