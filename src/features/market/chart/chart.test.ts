/*
 * Checks the chart as a whole through buildMarketChart, and its number texts, MACD figures and bar
 * widths on their own. Text widths come from a mock with a fixed width per character, which makes
 * margins and legend heights exact numbers. Most chart tests share one series of 160 minute bars
 * and override single fields through chartOf.
 */
import { aBar, at } from '@test/support/market'
import { beforeEach, expect, it, vi } from 'vitest'
import { entriesOf } from '@/features/research/charts/chartOption'
import { optionChanges } from '@/features/research/charts/host/optionChanges'
import { buildMarketChart, type MarketChart } from './buildMarketChart'
import type { MarketChartInput } from './chartInput'
import { formatChineseUnits } from './chartNumbers'
import { macdFigures } from './indicators'
import { barWidths } from './option/geometry'

/**
 * Created through vi.hoisted because vi.mock is moved above the imports, and its factory uses this
 * object. Tests change ems to stand for a wider font.
 */
const font = vi.hoisted(() => ({ ems: 0.5 }))
vi.mock('@/platform/pictures/textWidth', () => ({ textEms: (text: string) => font.ems * text.length }))
// Undoes the wider font that a test may have set, as the object is shared by all tests.
beforeEach(() => void (font.ems = 0.5))

/**
 * Repeatable closes that jump within 2.2 and drift up by 0.02 a bar: 10 at index 0, 11.42 at index
 * 1 and 14.98 at index 159.
 */
const CLOSES = Array.from({ length: 160 }, (_, index) => 10 + ((index * 37) % 23) / 10 + index / 50)
const BARS = CLOSES.map((close, index) => aBar('09:31', close, { timestamp: at('09:31') + index * 60_000 }))

function chartOf(fields: Partial<MarketChartInput> = {}) {
  const size = { width: 600, height: 440 }
  return buildMarketChart({
    bars: BARS,
    period: '1m',
    market: 'stock',
    volume: 'volume',
    theme: 'light',
    fontScale: 1,
    previousClose: 10,
    ...size,
    ...fields,
  })
}

/**
 * Removes the rich text marks, the opening with a style name and the closing brace, so that only
 * the visible text is compared.
 */
const legendsAt = (chart: MarketChart, index: number) =>
  chart.readout(index).map(({ text }) => text.replace(/\{\w+\||\}/g, ''))

it.each([
  [-0.001, '-0'],
  [0.005, '0.01'],
  [1.005, '1.01'],
  [1234.5, '1234.5'],
  [9999.995, '1万'],
  [10_050, '1.01万'],
  [-56789, '-5.68万'],
  [99_995_000, '9999.5万'],
  [123_456_789_012, '1234.57亿'],
  [99_999_999.99, '1亿'],
  [1e21, '1,000,000,000万亿'],
  [5e-7, '0'],
])('writes %d as %s', (value, text) => expect(formatChineseUnits(value)).toBe(text))

// Calculated once by klinecharts 10.0.2 from the same closes.
it.each([
  [24, null, null, null],
  [25, 0.06407906862502522, null, null],
  [32, 0.15876731784815235, null, null],
  [33, 0.08409053347870987, 0.10931514952981204, -0.05044923210220434],
  [159, 0.2021364419292926, 0.1766647248340239, 0.05094343419053737],
])('has the usual MACD at bar %i', (index, ...expected) => {
  const values = macdFigures(CLOSES, [12, 26, 9]).map(figure => figure.values[index])
  // A null stays null and must match exactly, while numbers may differ slightly in their last
  // digits.
  expect(values).toEqual(expected.map(value => value && expect.closeTo(value, 11)))
})

it.each([
  [10, 7, 6],
  [6, 5, 4],
  [4, 3, 2],
  [16, 13, 12],
  [0.5, 1, 1],
])('at a spacing of %d px candles are %i and bars %i wide', (spacing, candleWidth, barWidth) => {
  expect(barWidths(spacing)).toEqual({ candleWidth, barWidth })
})

it('fills the plot with the newest candles, and scales to those alone', () => {
  // The first bar, at 99, lies before slot 107, where the axis begins, so it must not stretch the
  // price scale.
  const { option, indexForAxisValue } = chartOf({ bars: [aBar('09:30', 99), ...BARS.slice(1)] })
  expect(entriesOf(option.grid).map(({ top, right }) => [top, right])).toEqual([
    [26, 54],
    [277, 54],
    [359, 54],
  ])
  expect(entriesOf(option.xAxis)[0].min).toBe(107)
  expect(entriesOf(option.yAxis)[0].max).toBeLessThan(17)
  // Bars start at 09:31 and are a minute apart, so 09:33 is index 2 and 09:34 is index 3. 160 is
  // one past the last bar.
  expect([3, 160, -1, '05-14 09:33', '2025-05-14 09:34'].map(indexForAxisValue)).toEqual([3, null, null, 2, 3])
})

it('draws the averages of a price that never moves on its own line', () => {
  // With equal prices the averages differ from them by rounding at most. The axes must still span
  // more than such a difference, or it would be drawn as large swings.
  const bars = BARS.map(bar => ({ ...bar, open: 11.01, high: 11.01, low: 11.01, close: 11.01 }))
  const [price, , macd] = entriesOf(chartOf({ bars }).option.yAxis) as { min: number; max: number }[]
  expect([price.max - price.min, macd.max - macd.min].map(span => span > 0.001)).toEqual([true, true])
})

it('centres the intraday line on the previous close, with the percent axis last', () => {
  const { option } = chartOf({ period: 'intraday', bars: [aBar('09:31', 9.95), aBar('09:32', 10.03)] })
  const [price, , percent] = entriesOf(option.yAxis)
  const near = (value: number) => expect.closeTo(value, 9)
  // The range reaches 0.0672 to either side of 10, which is 0.672% and reads -0.67% at the lower
  // end. The interval is half of that reach.
  expect(price).toMatchObject({ min: near(9.9328), max: near(10.0672), interval: near(0.0336) })
  expect((percent.axisLabel as { formatter(value: unknown): string }).formatter(price.min)).toBe('-0.67%')
})

it('reads a bar in lots, and leaves out what cannot be known', () => {
  // The second bar has no turnover, so a stock shows the estimate 10.5 × 150,000 = 1,575,000.
  const bars = [aBar('09:31', 10.4), aBar('09:32', 10.5, { volume: 150_000, turnover: null })]
  const texts = (chart: MarketChart) =>
    chart
      .header(1)
      .fields.slice(4)
      .map(field => field.value)
  const stock = chartOf({ bars, period: 'intraday' })
  expect([stock.header(1).time, ...texts(stock)]).toEqual(['2025/05/14 09:32:00', '+5.00%', '1500', '157.5万'])
  expect(legendsAt(stock, 1)).toEqual(['AVP  均价: 10.50', 'VOL(5,10,20)  VOLUME: 1,500  MA5: —  MA10: —  MA20: —'])
  // Futures are counted in contracts, so the volume is not divided by 100. Without a contract
  // multiplier no turnover can be estimated. The period is 1m here, so the change is taken from
  // the bar before, at 10.4.
  expect(texts(chartOf({ bars, market: 'future' }))).toEqual(['+0.96%', '15万', '—'])
  expect(legendsAt(chartOf({ bars, market: 'future', period: 'intraday', volume: 'turnover' }), 1)).toEqual([
    expect.stringContaining('AMOUNT: —'),
  ])
  expect([chartOf({ bars: [] }).readout(0), stock.header(2)]).toEqual([[], { time: '—', fields: [] }])
})

it('leaves a legend room for its widest bar', () => {
  // One huge close lengthens the texts of the averages around bar 30. The room is kept for the
  // widest bar, so the plot starts 18 lower even while other bars are read.
  const bars = BARS.map((bar, index) => (index === 30 ? { ...bar, close: 9_999_999 } : bar))
  const tops = [BARS, bars].map(own => entriesOf(chartOf({ bars: own, width: 390 }).option.grid)[0].top)
  expect(tops).toEqual([26, 44])
})

it.each<[string, number, Partial<MarketChartInput>, string]>([
  ['a price at the largest font size', 80, { fontScale: 1.125, period: 'intraday' }, '1400.00'],
  ['a MACD that is longer than the prices', 4000, {}, '-1000.0000'],
])('leaves the axis room for %s, also in a wide font', (_, times, fields, label) => {
  font.ems = 0.8
  const bars = BARS.map(bar => aBar('09:31', bar.close * times, { timestamp: bar.timestamp }))
  // For the first case 12 × 1.125 + 1 = 14.5, so seven characters at 0.8 em need 81.2, and the
  // margin must exceed 88.2.
  const fontSize = 12 * (fields.fontScale ?? 1) + 1
  expect(entriesOf(chartOf({ bars, ...fields }).option.grid)[0].right).toBeGreaterThan(
    0.8 * fontSize * label.length + 7,
  )
})

it('changes only values with a tick', () => {
  // Only the last bar moves, from 14.98 down to 14.
  const ticked = [...BARS.slice(0, -1), { ...BARS[159], close: 14, low: 14 }]
  const changes = optionChanges(chartOf().option, chartOf({ bars: ticked }).option)
  // The value axes are left out of the comparison, since a new price may rightly change their
  // range.
  expect(Object.keys(changes).filter(key => key !== 'yAxis')).toEqual(['series', 'trace'])
  expect(Object.keys(entriesOf(changes.series)[0])).toEqual(['id', 'data'])
})
