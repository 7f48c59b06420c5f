/*
 * Checks how figures and times are written, and which raw values count as figures. The table pairs
 * a finished text with the one expected, so the formatters run while the table is being built. A
 * formatter that throws there fails the whole file, not a single case.
 */
import { expect, it } from 'vitest'
import { toNumberOrNull } from '@/utils/values'
import { formatAccountTime, formatCompactDate } from './dates'
import { firstFiniteField, formatFixedNumber, formatPercent, formatTrimmedNumber, formatYuan } from './numbers'

// 1.005 gives "1.00" because the nearest double lies just below it. The 25 decimals asked for are
// cut to 20. The timestamp is built from local date parts, so the expected text holds in whichever
// zone the test runs.
it.each([
  [formatTrimmedNumber(1234.5), '1,234.5'],
  [formatTrimmedNumber(0.12345678), '0.1235'],
  [formatTrimmedNumber(1000, 0), '1,000'],
  [formatTrimmedNumber(-0), '-0'],
  [formatTrimmedNumber('12'), '—'],
  [formatFixedNumber(1.005), '1.00'],
  [formatFixedNumber(-0.001), '-0.00'],
  [formatFixedNumber(1.5e21), '1,500,000,000,000,000,000,000.00'],
  [formatFixedNumber(0.5, 25), '0.50000000000000000000'],
  [formatPercent(123.456), '12345.60%'],
  [formatPercent(NaN), '—'],
  [formatYuan(-1234.5), '¥ -1,234.50'],
  [formatAccountTime('2024-03-05'), '2024/03/05'],
  [formatAccountTime('2024-03-05 09:03:07'), '2024/03/05 09:03:07'],
  [formatAccountTime(new Date(2024, 2, 5, 0, 0, 1).getTime()), '2024/03/05 00:00:01'],
  [formatAccountTime(0), '—'],
  [formatAccountTime('明天'), '—'],
  [formatCompactDate('2024-03-05T10:00:00'), '2024-03-05'],
  [formatCompactDate(20240305), '2024-03-05'],
  [formatCompactDate('2024-03'), '202403'],
  [formatCompactDate(null), '—'],
])('writes %s', (text, expected) => expect(text).toBe(expected))

// Number() would turn '', false, null and [] into 0, which would then show as a real figure.
it('reads figures from numbers and numeric texts only', () => {
  expect(['', false, 'abc', null, [], '12.5', 0].map(toNumberOrNull)).toEqual([null, null, null, null, null, 12.5, 0])
  expect(firstFiniteField({ a: '', b: true, c: '3', d: 4 }, 'a', 'b', 'c', 'd')).toBe(3)
})
