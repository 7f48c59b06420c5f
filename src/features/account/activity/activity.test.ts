/*
 * Checks the heatmap, its cell texts and the insight rows against small data worked out by hand.
 * `datesFrom` makes runs of consecutive days, and `rowsOf` flattens each row to one string, so
 * that labels, values and order are compared together.
 */
import { expect, it } from 'vitest'
import type { ActivityDetail, ActivityMetric } from '@/services/api/records/billing'
import { ActivityMetrics } from './activityMetrics'
import { averageOf } from './exactSums'
import { buildActivityHeatmap, heatmapCellText } from './heatmap'
import { usageInsightRows } from './usageInsights'

/**
 * Steps in UTC, where a day is always 86,400,000 ms, so no clock change can skip or repeat a date.
 */
const datesFrom = (first: string, count: number) =>
  Array.from({ length: count }, (_, index) =>
    new Date(Date.parse(first) + index * 86_400_000).toISOString().slice(0, 10),
  )
const rowsOf = (detail: ActivityDetail, metric: ActivityMetric) =>
  usageInsightRows(detail, metric).map(({ label, value }) => `${label} ${value}`)

// 2025-01-29 is a Wednesday, so 3 blanks lead and 43 places fill 7 columns. February also starts
// in column 1 and replaces January's label; 1 March is day index 31, and (31 + 3) / 7 puts it in
// column 5. Without days the lead falls back to 0.
it.each([
  ['2025-01-29', 40, 3, 7, '2月@1 3月@5'],
  ['2024-12-22', 14, 0, 2, '1月@2'],
  ['2025-01-01', 0, 0, 0, ''],
])('lays out the days from %s (%i)', (first, count, lead, columns, months) => {
  const heatmap = buildActivityHeatmap(datesFrom(first, count).map(date => ({ date, value: '0' })))
  expect(heatmap).toMatchObject({ lead, columns })
  expect(heatmap.months.map(({ label, column }) => `${label}@${column}`).join(' ')).toBe(months)
})

it('tones the days by their share of the busiest, and sums a week exactly', () => {
  const values = ['0.1', '0.2', '—', '0', '0.8']
  const heatmap = buildActivityHeatmap(
    datesFrom('2025-05-14', 5).map((date, index) => ({ date, value: values[index] })),
  )
  const textOf = (period: 'day' | 'week') =>
    heatmapCellText(heatmap.cells[2], heatmap, period, ActivityMetrics.compute.valueText)

  // The busiest day is 0.8, so 0.1 gives 0.5 of 4 levels and rounds up to 1.
  expect(heatmap.cells.map(cell => cell.level)).toEqual([1, 1, null, 0, 4])
  expect(textOf('day')).toEqual({ title: '2025-05-16', detail: '— 算力' })
  // The week ends on Saturday the 17th, which leaves 0.8 to the next one. The dash is left out of
  // the sum, and 0.1 + 0.2 stays 0.3, which floating point would miss.
  expect(textOf('week')).toEqual({ title: '2025-05-14 至 2025-05-17', detail: '总量 0.3 算力' })
})

it('works out the compute of a year', () => {
  const spent: Record<string, string> = {
    '2025-05-15': '9',
    '2025-05-14': '12.5',
    '2025-05-08': '2.25',
    '2025-05-07': '12.50',
  }
  // The days run to 2025-05-15, one past `end_date`. The last 7 days therefore start on 05-08 and
  // give 2.25 + 12.5 = 14.75, without the 9; the average still divides 36.25 by all 4 spending
  // days.
  const days = datesFrom('2024-05-16', 365).map(date => ({ date, compute: spent[date] ?? '0' }))
  const research_compute = { factor: {}, strategy: { compute_lifetime: '7' } }
  // Two days tie with this peak, one written `12.5`; the later is expected.
  const insights = { total_compute: '36.25', peak_daily_compute: '12.50', research_compute }

  expect(rowsOf({ days, insights, end_date: '2025-05-14' }, 'compute')).toEqual([
    '累计算力消耗（最近一年） 36.25 算力',
    '单日算力峰值（2025-05-14） 12.5 算力',
    '算力消费天数（最近一年） 4 天',
    '日均算力消耗（按消费日） 9.0625 算力',
    '近 7 天算力消耗（含今天） 14.75 算力',
    '近 30 天算力消耗（含今天） 27.25 算力',
    '策略累计算力消耗 7 算力',
    '策略近一年算力消耗 —',
    '策略近 7 天算力消耗 —',
  ])
  // 0.00005 lies exactly halfway and rounds up; a count of 0 gives 0 instead of a division by
  // zero.
  expect([averageOf('10', 3), averageOf('10', 6), averageOf('0.00005', 1), averageOf('1', 0)]).toEqual([
    '3.3333',
    '1.6667',
    '0.0001',
    '0',
  ])
})

it('shows a dash for what the gateway left out', () => {
  const days = [{ date: '2025-05-14', tokens: 20_000 }]
  // A given zero, such as `active_days`, must stay a zero and not become a dash.
  const insights = { most_used_thinking: { id: 'ultra', count: 1200 }, max_total_return: 0.1234, active_days: 0 }
  expect(rowsOf({ days, insights }, 'token')).toEqual(
    expect.arrayContaining([
      'Token 总量（最近一年） — Token',
      '日均 Token 用量（按使用日） 0 万 Token',
      '近 7 天 Token 用量（含今天） 2 万 Token',
      '最常用模型（最近一年） —',
      '最常用思考等级（最近一年） ultra · 1,200 次',
    ]),
  )
  expect(rowsOf({ days, insights }, 'factor')).toEqual(
    expect.arrayContaining([
      '因子分析单日运行次数峰值（暂无） —',
      '运行天数（最近一年） 0 天',
      '最高因子收益（最近一年） 12.34%',
    ]),
  )
})
