/*
 * Checks the helpers of the chart axes by worked examples: reading dates, writing tick and
 * category labels, snapping a zoom window and finding the span of the value axes.
 */
import { expect, it } from 'vitest'
import {
  axisValueLabel,
  categoryAxisLabels,
  dateAxisLabelFormatter,
  decimalsFor,
  fixedDecimals,
  tickText,
} from './axisLabels'
import { normalizeDateLabel } from './dateLabels'
import { visibleAxisExtents, type ExtentSeries } from './extents'
import { indexLabelInterval, sparseIndexLabelFormatter } from './indexLabels'
import { snapZoomRange } from './zoomWindow'

const numbers = (count: number) => Array.from({ length: count }, (_, index) => index)
const january = (...days: number[]) => days.map(day => `2024-01-0${day}`)

// 1900 divides by 100 but not by 400, so it has no 29 February. The last label fails because a
// digit follows the day.
it.each<unknown[]>([
  ['2024-02-29', '2024/02/29'],
  [20240105, '2024/01/05'],
  ['2024-01-05T09:30', '2024/01/05'],
  ...['2023-02-29', '1900-02-29', '2024-13-01', '2024-1-01', '2024-01-051'].map(label => [label, null]),
])('reads the label %s as the date %s', (label, date) => {
  expect(normalizeDateLabel(label)).toBe(date)
})

it('writes axis values', () => {
  // Rounding gives "-0.00", which loses its sign. From 100 upwards two decimals become none, while
  // four would stay.
  const fixed = [
    fixedDecimals(-0.0001, 2),
    fixedDecimals(123.456, 2),
    fixedDecimals('1.23456', 4),
    fixedDecimals(NaN, 2),
  ]
  expect(fixed).toEqual(['0.00', '123', '1.2346', '—'])
  expect([0.123456, '07', null, 20240105].map(value => axisValueLabel(value, false))).toEqual([
    '0.1235',
    '07',
    '',
    '20240105',
  ])
  // A width of 560 has room for floor(460 / 85) = 5 labels, so 100 categories show every 20th and
  // skip 19.
  expect(categoryAxisLabels(100, 560).interval).toBe(19)
})

it('tells the ticks of a narrow axis apart', () => {
  // With two decimals 0.005 would read "0.01", the same as its neighbour, so the longer exact text
  // wins.
  expect([0, 0.005, 0.01, 0.015, 100, 100.5].map(tick => tickText(tick, 2))).toEqual([
    ...['0.00', '0.005', '0.01', '0.015'],
    ...['100', '100.5'],
  ])
  expect([2.8, 0.3, 0.025, 0].map(step => decimalsFor(step))).toEqual([0, 1, 2, 0])
})

// Eleven labels lie 10 percent apart, five lie 25 apart. The window 50 to 75 holds two points of 2
// January alone, so it must move until it spans two dates; 25 to 50 already does and stays.
it.each([
  { zoom: [40, 45], labels: numbers(11), snapped: [40, 50] },
  { zoom: [100, 99], labels: numbers(11), snapped: [90, 100] },
  { zoom: [10, 20], labels: [], snapped: [0, 100] },
  { zoom: [0, 50], labels: january(1, 1, 1), snapped: [0, 100] },
  { zoom: [50, 75], labels: january(1, 1, 2, 2, 3), snapped: [75, 100] },
  { zoom: [25, 50], labels: january(1, 1, 2, 2, 3), snapped: [25, 50] },
  { zoom: [49, 51], labels: january(1, 2, 3, 4, 5), snapped: [25, 50] },
])('snaps $zoom over $labels to $snapped', ({ zoom: [start, end], labels, snapped }) => {
  expect(snapZoomRange([start, end], labels, true)).toEqual(snapped)
})

// The window covers indexes 1 to 5. 3 January begins at index 4, but as the last date it is named
// at 5.
it('names each date of the window once, the last at its end', () => {
  const labels = january(1, 1, 2, 2, 3, 3, 3)
  const shown = labels.slice(1, 6).map(dateAxisLabelFormatter(labels, 1, 5))
  expect(shown).toEqual(['2024/01/01', '2024/01/02', '', '', '2024/01/03'])
})

it('thins out index labels near the ends of the window', () => {
  const labels = numbers(121).map(index => `d${index}`)
  expect([indexLabelInterval(labels, [0, 100]), indexLabelInterval(labels, [0, 10])]).toEqual([20, 2])
  const whole = sparseIndexLabelFormatter(labels, [0, 100])
  expect([0, 20, 40, 60, 80, 120, NaN].map(whole)).toEqual(['起点\nd1', '', '', 'd60', '', 'd120', ''])
  // Of 121 labels this window covers indexes 30 to 60. Positions just outside, 29.2 and 60.9, are
  // still expected to give the end labels; 28 gives none.
  expect([28, 29.2, 60.9].map(sparseIndexLabelFormatter(labels, [25, 50]))).toEqual(['', 'd30', 'd60'])
})

/**
 * The line y = x, with neither end inside the window from 2 to 4. Its values at the edges are 2
 * and 4, and 5 percent of that span on each side gives 1.9 and 4.1.
 */
const ends = [
  { x: 0, y: 0 },
  { x: 10, y: 10 },
]

it.each<[string, Partial<ExtentSeries>, number[] | null]>([
  ['a line where it crosses the edges', {}, [1.9, 4.1]],
  ['a curve by both its ends', { smooth: true }, [0, 10.5]],
  [
    'bars from zero',
    {
      kind: 'bar',
      points: [
        { x: 2, y: 3 },
        { x: 3, y: 5 },
      ],
    },
    [0, 5.25],
  ],
  ['room around a single value', { kind: 'scatter', points: [{ x: 3, y: 100 }] }, [99, 101]],
  ['no markers outside', { kind: 'scatter' }, null],
  ['no broken line', { points: [ends[0], { ...ends[1], breakBefore: true }] }, null],
  ['no hidden series', { visible: false }, null],
])('the axis of a window holds %s', (_, series, extent) => {
  // The window is given backwards on purpose of order: [4, 2] must count as 2 to 4. The series
  // belongs to axis 1, so axis 0 stays null.
  expect(visibleAxisExtents([{ axisIndex: 1, kind: 'line', points: ends, ...series }], [4, 2], 2)).toEqual([
    null,
    extent,
  ])
})
