/** The equity curve for the report, where every line has one value for each date of a common list. */
import { objectOrEmpty, recordsIn } from '@/utils/values'
import { ResearchChartColors } from '../../results/format/colors'
import { beijingDay, parseResearchTime } from '../../results/format/researchTime'
import { categoryAxisLabels } from '../axes/axisLabels'
import type { ExtentPoint } from '../axes/extents'
import { benchmarkName, curvePoints, UNNAMED_BENCHMARK } from './equityData'
import { dailyTradeDays } from './tradeDays'

/** Each instant is written as its source wrote it; a number becomes its date. */
function dateTexts(instants: number[], sources: unknown[]): string[] {
  // The order of the sources is an order of rank, because a later text for the same instant
  // replaces an earlier one below. The caller passes the curve's own points last, so their
  // spelling wins over that of the benchmark and the trade days.
  const written = sources.flatMap(source => recordsIn(source)).map(point => point.ts)
  const texts = new Map(written.filter(ts => typeof ts === 'string').map(ts => [parseResearchTime(ts), ts.trim()]))
  // A trade day placed by its `day` instead of a `ts` text has no entry here either, and gets the
  // Beijing date.
  return instants.map(instant => texts.get(instant) ?? beijingDay(instant))
}

/**
 * A date that only another line has must not cut this one, so it gets the value on the straight way between this
 * line's own points. Real gaps stay empty.
 */
function lineValues(points: ExtentPoint[], instants: number[]): (number | null)[] {
  // The straight way is measured in places on the axis, not in time, as a category axis sets all
  // dates equally far apart. With 10 at place 2 and 16 at place 5 the slope is 2, so places 3 and
  // 4 get 12 and 14. The points must come oldest first, or nothing is filled between them.
  const positions = new Map(instants.map((instant, position) => [instant, position]))
  const values: (number | null)[] = instants.map(() => null)
  let previous: { position: number; y: number | null } | undefined

  for (const { x, y, breakBefore } of points) {
    const position = positions.get(x) ?? 0
    if (previous && previous.y !== null && y !== null && !breakBefore) {
      const slope = (y - previous.y) / (position - previous.position)
      for (let at = previous.position + 1; at < position; at++) values[at] = y - slope * (position - at)
    }
    values[position] = y
    // A point without a value is remembered too, so the next point sees the null and does not
    // bridge the gap.
    previous = { position, y }
  }
  return values
}

export function strategyEquityCharts(value: unknown, run: unknown, width = 560) {
  const chart = objectOrEmpty(value)
  const benchmarkSource = objectOrEmpty(chart.benchmark).points
  const points = curvePoints(chart.points)
  const benchmark = curvePoints(benchmarkSource)
  // Trade days alone do not make a chart.
  if (points.length + benchmark.length === 0) return []

  const known = new Set(points.map(point => point.x))
  // Where the curve already has a point at that instant, the point stands and the trade day is
  // dropped.
  const extraDays = dailyTradeDays(chart.trade_days).filter(day => !known.has(day.ts))
  const equity = [...points, ...extraDays.map(day => ({ x: day.ts, y: day.equity }))].sort((a, b) => a.x - b.x)
  // Both lines share these instants, so every point finds its place in `lineValues`.
  const instants = [...new Set([...equity, ...benchmark].map(point => point.x))].sort((a, b) => a - b)

  const line = (name: string, own: ExtentPoint[]) => ({
    name,
    type: 'line',
    data: lineValues(own, instants),
    showSymbol: false,
    smooth: true,
    connectNulls: false,
    lineStyle: { width: 2 },
  })
  const name = benchmarkName(chart, run)
  // The strategy stays first even when all its values are null, so the benchmark keeps the second
  // colour.
  const series = [line('策略权益', equity)]
  if (benchmark.length > 0) series.push(line(name ? `基准 ${name}` : UNNAMED_BENCHMARK, benchmark))

  const option = {
    animation: false,
    color: [ResearchChartColors.equity, ResearchChartColors.benchmark],
    tooltip: { trigger: 'axis', confine: true },
    legend: { type: 'scroll', top: 0, left: 8, right: 8, itemWidth: 14, itemHeight: 4, textStyle: { fontSize: 10 } },
    grid: { left: 50, right: 18, top: 36, bottom: 60, containLabel: false },
    xAxis: {
      type: 'category',
      data: dateTexts(instants, [chart.trade_days, benchmarkSource, chart.points]),
      axisLabel: categoryAxisLabels(instants.length, width),
      axisTick: { show: false },
    },
    yAxis: { type: 'value', scale: true, splitNumber: 4, axisLabel: { fontSize: 10 } },
    dataZoom: [{ type: 'inside' }, { type: 'slider', bottom: 4, height: 10, showDetail: false, brushSelect: false }],
    series,
  }
  return [{ key: '净值曲线', option }]
}
