/*
 * Checks the date texts and the calendar rules built on them: parsing, today's date, the six-week
 * grid, the limits, the opening date and the arrows. The cases gather at the edges, such as leap
 * days, swapped limits and the first and last known years. Only the test of today's date sets the
 * clock and the time zone.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { isMonthOpen, isYearOpen, monthGrid, openingDate, stepped, validLimits } from './calendarGrid'
import { parseDateText, todayDateText } from './dateText'

// A mocked clock or zone left in place would shift the dates of later tests.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

it('reads only real dates in their one form', () => {
  expect(parseDateText('2024-02-29')).toEqual({ year: 2024, month: 2, day: 29 })
  expect(parseDateText('0100-01-01')).toEqual({ year: 100, month: 1, day: 1 })
  // "2023-02-29" rolls over to March 1 and "0099-01-01" lands in 1999, so neither reads back the
  // same. The others fail the pattern or roll over too.
  const wrong = ['2023-02-29', '2024-02-30', '2024-2-03', '0099-01-01', '2024-13-01', '2024-01-01 ', '', undefined]
  expect(wrong.filter(text => parseDateText(text))).toEqual([])
})

// Both moments fall on another day in UTC: 17:00 is 01:00 of the 16th in Shanghai, and 01:00 is
// 21:00 of the 14th in New York.
it.each([
  ['Asia/Shanghai', '2024-03-15T17:00:00Z', '2024-03-16'],
  ['America/New_York', '2024-03-15T01:00:00Z', '2024-03-14'],
])('keeps to the local calendar in %s', (zone, now, today) => {
  vi.stubEnv('TZ', zone)
  vi.setSystemTime(now)
  expect(todayDateText()).toBe(today)
  expect(parseDateText(today)).not.toBeNull()
})

// September 2024 begins on a Sunday and needs no days before it; June begins on a Saturday and
// needs six.
it.each([
  [2024, 9, '2024-09-01', '2024-10-12', 30],
  [2024, 6, '2024-05-26', '2024-07-06', 30],
  [2024, 2, '2024-01-28', '2024-03-09', 29],
])('lays %i-%i out in six weeks from a Sunday', (year, month, first, last, days) => {
  const cells = monthGrid({ year, month }, {})
  expect([cells.length, cells[0].date, cells[41].date]).toEqual([42, first, last])
  expect(cells.filter(cell => cell.isInMonth)).toHaveLength(days)
})

// Invalid limits are dropped and leave the whole grid open, while swapped ones close it. At either
// end of the known years, the cells of year 99 or 10000 are disabled.
it.each([
  [2024, 3, { min: '2024-03-10', max: '2024-03-12' }, '2024-03-10', '2024-03-12'],
  [2024, 3, { min: 'soon', max: '2024-02-30' }, '2024-02-25', '2024-04-06'],
  [2024, 3, { min: '2024-03-12', max: '2024-03-10' }, undefined, undefined],
  [100, 1, {}, '0100-01-01', '0100-02-06'],
  [9999, 12, {}, '9999-11-28', '9999-12-31'],
])('in %i-%i with %o offers %s to %s', (year, month, limits, first, last) => {
  const offered = monthGrid({ year, month }, validLimits(limits)).filter(cell => !cell.isDisabled)
  expect([offered[0]?.date, offered.at(-1)?.date]).toEqual([first, last])
})

// February is open through its last day alone, April through its first.
it('offers the months and years that hold a day within the limits', () => {
  const limits = { min: '2024-02-29', max: '2024-04-01' }
  expect([1, 2, 3, 4, 5].filter(month => isMonthOpen({ year: 2024, month }, limits))).toEqual([2, 3, 4])
  expect([2023, 2024, 2025].filter(year => isYearOpen(year, limits))).toEqual([2024])
  expect(isYearOpen(2024, { min: limits.max, max: limits.min })).toBe(false)
})

it.each([
  ['2024-05-05', '2024-05-05'],
  ['2020-01-01', '2024-04-01'],
  ['2030-01-01', '2024-08-31'],
  ['2024-02-30', '2024-06-15'],
])('opens "%s" on %s', (value, expected) => {
  expect(openingDate(value, '2024-06-15', { min: '2024-04-01', max: '2024-08-31' })).toBe(expected)
})

// From December 2024, 2024 * 12 + 11 + 1 = 24300 months give year 2025, month 1. A month step out
// of the known years stays put, while a decade step stops at the edge: 105 - 10 becomes 100.
it.each([
  ['days', 2024, 12, 1, [2025, 1]],
  ['days', 2024, 1, -1, [2023, 12]],
  ['days', 100, 1, -1, [100, 1]],
  ['days', 9999, 12, 1, [9999, 12]],
  ['months', 2024, 5, -1, [2023, 5]],
  ['years', 2024, 5, 1, [2034, 5]],
  ['years', 105, 5, -1, [100, 5]],
] as const)('steps the %s view from %i-%i by %i', (view, year, month, direction, expected) => {
  expect(Object.values(stepped({ year, month }, view, direction))).toEqual(expected)
})
