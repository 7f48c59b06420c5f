import { describe, expect, it, vi } from 'vitest'
import { entriesOf } from '@/features/research/charts/chartOption'
import type { CanvasTooltipFormatter } from '@/features/research/charts/theme/tooltip'
import { compoundNavSeries } from '../metrics/navSeries'
import { buildChartTooltip } from './chartTooltip'
import { navDrawdownChartOption } from './navDrawdownOption'

const FONT_EMS = vi.hoisted(() => 0.8)
vi.mock('@/platform/pictures/textWidth', () => ({ textEms: (text: string) => FONT_EMS * text.length }))

function chartOf(returns: number[]) {
  const series = compoundNavSeries(returns.map((ret, index) => ({ date: `2025030${index + 1}`, ret })))
  const option = navDrawdownChartOption(series, 'light')
  const { canvasFormatter } = (option.tooltip as { formatter: CanvasTooltipFormatter }).formatter
  return {
    axes: entriesOf(option.yAxis) as { min: number; max: number; axisLabel: { formatter(value: number): string } }[],
    left: (entriesOf(option.grid)[0] as { left: number }).left,
    hasMarkers: entriesOf(option.series)[0].showSymbol,
    tooltipAt: (dataIndex: number) => canvasFormatter([{ dataIndex }]).replace(/\{\w+\||\}/g, ''),
  }
}

describe('the NAV chart', () => {
  it.each([
    { returns: [], ranges: [0.98, 1.02, -0.01, 0], labels: ['0.980', '-1.00%'] },
    { returns: [-0.05, 1.1 / 0.95 - 1], ranges: [0.932, 1.118, -0.0575, 0], labels: ['0.932', '-5.8%'] },
    { returns: [-0.2], ranges: [0.776, 1.024, -0.23, 0], labels: ['0.776', '-23.0%'] },
    { returns: [0.005], ranges: [0.9994, 1.0056, -0.01, 0], labels: ['0.9994', '-1.00%'] },
  ])('keeps 1 inside its axis and tells the steps apart: $returns', ({ returns, ranges, labels }) => {
    const { axes } = chartOf(returns)
    expect(axes.flatMap(({ min, max }) => [min, max])).toEqual(ranges)
    expect(axes.map(({ min, axisLabel }) => axisLabel.formatter(min))).toEqual(labels)
  })

  it('has room for the many decimals of a new account, in any font', () => {
    const { axes, left } = chartOf([0.00001, 0.00008, -0.00012])
    const labels = axes.map(({ min, axisLabel }) => axisLabel.formatter(min))
    expect(labels).toEqual(['0.999956', '-0.0138%'])
    expect(left).toBeGreaterThanOrEqual(8 + 12.25 * FONT_EMS * labels[0].length)
  })

  it('marks the points of a line that is too short to be seen', () => {
    expect([chartOf([0, 0]).hasMarkers, chartOf([0, 0, 0]).hasMarkers]).toEqual([true, false])
  })

  it('tells each day, a day beyond belief as flat, and no return after a total loss', () => {
    const { tooltipAt } = chartOf([0.01, 1.5, -1, 0.1])
    expect([0, 1, 3, 4].map(tooltipAt)).toEqual([
      '2025-03-01\n净值1.0100\n当日1.00%\n回撤0.00%',
      '2025-03-02\n净值1.0100\n当日0.00%\n回撤0.00%',
      '2025-03-04\n净值0.0000\n当日—\n回撤-100.00%',
      '',
    ])
  })
})

it('keeps the texts of a tooltip out of its markup, and colours by the change', () => {
  const rows = [1, -1, 0].map(change => ({ label: '<i>', text: 'a}\nb', change }))
  const tooltip = buildChartTooltip(() => ({ title: '{x|"', rows }), 'dark')
  expect(tooltip.canvasFormatter({ dataIndex: 0 }).split('\n')).toEqual([
    '{date| x|"}',
    '{label|<i>}{positive|a  b}',
    '{label|<i>}{negative|a  b}',
    '{label|<i>}{value|a  b}',
  ])
  expect(tooltip({ dataIndex: 0 })).toMatch(/&quot;.*&lt;i&gt;.*--color-up[^]*--color-down/)
  expect(tooltip({ dataIndex: 0 })).not.toContain('<i>')
})
