// @vitest-environment jsdom
import { expect, it, onTestFinished } from 'vitest'
import { createRecordingCanvas } from '@test/harness/weixinHost/canvas'
import { echarts } from '@/features/research/charts/host/echarts'
import { minuteEquityChartOption } from './minuteChartOption'
import type { MinuteSeries } from './minuteSeries'

/** Of the stand-in canvas. */
const CHARACTER_WIDTH = 7

/**
 * The few internals of ECharts that the tests read. They are not in its public typings, hence the
 * cast through unknown below.
 */
interface Internals {
  getModel(): {
    getComponent(
      name: string,
      index?: number,
    ): { axis: { getViewLabels(): { formattedLabel: string }[] }; coordinateSystem: { getRect(): { x: number } } }
  }
}

function drawnAxes(equities: number[], principal: number, lastInSight = equities.length - 1) {
  const canvas = Object.assign(document.createElement('canvas'), createRecordingCanvas([]))
  echarts.setPlatformAPI({ createCanvas: () => canvas })
  const chart = echarts.init(canvas, null, { width: 350, height: 240 })
  onTestFinished(() => chart.dispose())
  // The index becomes the last digit of the minute, so a series may have at most ten points.
  const series: MinuteSeries = equities.map((equity, minute) => [`2025-03-06T09:3${minute}:00`, equity])
  chart.setOption(minuteEquityChartOption(series, principal, 'light'))
  // The end is inclusive: 2 keeps the first three points in sight.
  chart.dispatchAction({ type: 'dataZoom', startValue: 0, endValue: lastInSight })

  const model = (chart as unknown as Internals).getModel()
  const labelsOf = (axis: number) =>
    model
      .getComponent('yAxis', axis)
      .axis.getViewLabels()
      .map(label => label.formattedLabel)
  return { equities: labelsOf(0), rates: labelsOf(1), left: model.getComponent('grid').coordinateSystem.getRect().x }
}

it('shows whole amounts, and returns that differ, when ten million move by a few yuan', () => {
  const { equities, rates, left } = drawnAxes([10_000_000, 10_000_090, 10_000_040], 10_000_000)
  // The plot must start to the right of the longest label: ten characters at 7 pixels need more
  // than 70. A set drops duplicates, so equal sizes below mean that no two rates read the same.
  const longest = Math.max(...equities.map(label => label.length))
  expect(left).toBeGreaterThan(longest * CHARACTER_WIDTH)
  expect(new Set(rates).size).toBe(rates.length)
})

// The jump to 1,050,000 lies outside the zoom. The labels must follow the 1.8 yuan in sight, which
// takes half-yuan steps.
it('tells the labels of a few quiet minutes apart when the day is zoomed to them', () => {
  const { equities, rates } = drawnAxes([1_000_000, 1_000_000.6, 1_000_001.8, 1_050_000], 1_000_000, 2)
  expect(equities).toContain('1,000,000.5')
  expect(new Set(rates).size).toBe(rates.length)
})

it.each([
  ['has not moved', [1_000_000, 1_000_000]],
  ['has moved by rounding alone', [1_000_000, 999_999.9999999999]],
  ['has lost a fifth', [1_000_000, 800_000]],
])('puts each return beside its equity when the account %s', (_, equities) => {
  const axes = drawnAxes(equities, 1_000_000)
  // Recomputes the return from the printed equity: "800,000" gives -20.
  const returnOf = (equity: string) => (Number(equity.replace(/,/g, '')) / 1_000_000 - 1) * 100
  expect(axes.equities).toContain('1,000,000')
  // Compares position by position, so both axes need the same number of labels in the same order,
  // each return within 0.005 of the one computed.
  expect(axes.rates.map(parseFloat)).toEqual(axes.equities.map(equity => expect.closeTo(returnOf(equity), 2)))
})

// The equity is a hair below the principal, so its return is a tiny negative number that two fixed
// decimals would print as "-0.00".
it('tells no loss in the tooltip either where only rounding moves the equity', () => {
  const { tooltip } = minuteEquityChartOption([['2025-03-06T09:30:00', 999_999.9999999999]], 1_000_000, 'light')
  const { formatter } = tooltip as { formatter: (points: object[]) => string }
  expect(formatter([{ dataIndex: 0 }])).not.toContain('-0.00')
})
