/*
 * Turns a factor or strategy result into a chart the poster can draw. A factor chart leaves its
 * dates evenly spaced, while a strategy chart places dates, curves and trades on one time scale
 * and converts money into the chart's unit. Missing parts become empty lists and series without
 * numbers are dropped, so an incomplete result gives an emptier chart.
 */
import { SeriesColors } from '@/components/colors/chartPalette'
import type { ColorTheme } from '@/components/colors/themeTokens'
import {
  isFiniteNumber,
  listOrEmpty,
  objectOrEmpty,
  ownValue,
  toNumberOrNull,
  type UnknownRecord,
} from '@/utils/values'
import { axisValueLabel } from '../../charts/axes/axisLabels'
import type { ExtentPoint } from '../../charts/axes/extents'
import { curvePoints, EQUITY_NAME, UNNAMED_BENCHMARK, YUAN_PER_UNIT } from '../../charts/equity/equityData'
import { dailyTradeDays, tradedSide, type TradedSide } from '../../charts/equity/tradeDays'
import { factorChartSource } from '../../charts/factor/factorSource'
import { factorSeriesLabel } from '../../charts/factor/seriesLabels'
import { ResearchChartColors } from '../../results/format/colors'
import { factorChartSet } from '../../results/factor/factorChartSet'
import { BenchmarkLabels } from '../../results/format/labels'
import { lastNumber, trimmedText } from '../../results/format/looseValues'
import { beijingDay, parseResearchTime } from '../../results/format/researchTime'

export interface ShareSeries {
  label: string
  color: string
  /** A null breaks the line. */
  values: (number | null)[]
  /**
   * Runs parallel to the values: the same index belongs to the same point.
   */
  positions?: number[]
}

/** A position runs from 0 at the plot's left edge to 1 at its right. Without positions, points are evenly spaced. */
export interface ShareChart {
  chartTitle: string
  chartUnit?: string
  /** In the chart's unit. With it, returns are written along the right edge. */
  initialValue?: number
  dates: string[]
  positions?: number[]
  markers?: { position: number; value: number; side: TradedSide }[]
  series: ShareSeries[]
}

const EquityColors = { light: ResearchChartColors.equity, dark: '#e5e5e5' }

const hasNumbers = (series: ShareSeries) => series.values.some(isFiniteNumber)

export function factorShareChart(result: UnknownRecord): ShareChart {
  const { main } = factorChartSet(result, { defer: true })
  // Without a source the defaults give a chart with no dates and no series.
  const { key = '', dates = [], series = [] } = factorChartSource(main.option) ?? {}
  // Label and colour go by the index before empty series are filtered out, so a dropped group does
  // not shift the others. Colours start over when they run out.
  const lines = series.map(objectOrEmpty).map(({ name, data }, index) => ({
    label: factorSeriesLabel(name, index, key),
    color: SeriesColors[index % SeriesColors.length],
    // One value for each date: a shorter series would be stretched over the whole period.
    values: dates.map((_, date) => lastNumber(listOrEmpty(data)[date])),
  }))
  return { chartTitle: main.key, dates: dates.map(date => axisValueLabel(date)), series: lines.filter(hasNumbers) }
}

function benchmarkLabel(result: UnknownRecord, benchmark: UnknownRecord): string {
  const symbol = trimmedText(benchmark.standard_symbol) || trimmedText(result.benchmark)
  // An unknown symbol is shown as it is; the general name serves when there is none.
  return ownValue(BenchmarkLabels, symbol) ?? (symbol || UNNAMED_BENCHMARK)
}

export function strategyShareChart(result: UnknownRecord, theme: ColorTheme): ShareChart {
  const chart = objectOrEmpty(result.chart)
  const benchmark = objectOrEmpty(chart.benchmark)
  const extent = objectOrEmpty(chart.extent)
  const equityPoints = curvePoints(chart.points)
  // Without points, the benchmark of a 'future' result is removed by the filter on the finished
  // series.
  const benchmarkPoints = trimmedText(result.market) === 'future' ? [] : curvePoints(benchmark.points)
  const tradeDays = dailyTradeDays(chart.trade_days)
  const initialBalance = toNumberOrNull(result.initial_balance) ?? 0

  // The ends of the period, the curves and the trades all feed one scale, so a benchmark that
  // starts late begins further right instead of being stretched.
  const everyTime = [
    ...[extent.from, extent.to].map(parseResearchTime).filter(isFiniteNumber),
    ...[...equityPoints, ...benchmarkPoints].map(point => point.x),
    ...tradeDays.map(day => day.ts),
  ]
  const times = [...new Set(everyTime)].sort((a, b) => a - b)
  // From the 1st to the 5th, the 2nd lies at 0.25. A single moment would divide by 0, so the span
  // is at least 1 and the position becomes 0.
  const positionOf = (time: number) => (time - times[0]) / Math.max(1, times[times.length - 1] - times[0])

  function line(label: string, color: string, points: ExtentPoint[]): ShareSeries {
    // A break adds a null at the point's own time, just before it: 100 and a broken 110 become
    // 100, null, 110.
    const broken = points.flatMap(point => (point.breakBefore ? [{ ...point, y: null }, point] : [point]))
    const values = broken.map(({ y }) => (y === null ? null : y / YUAN_PER_UNIT))
    return { label, color, values, positions: broken.map(({ x }) => positionOf(x)) }
  }

  return {
    chartTitle: '净值曲线',
    chartUnit: '万',
    initialValue: initialBalance > 0 ? initialBalance / YUAN_PER_UNIT : undefined,
    dates: times.map(beijingDay),
    positions: times.map(positionOf),
    markers: tradeDays.flatMap(day => {
      // A day for which tradedSide gives nothing gets no marker, though its time still counts in
      // the scale.
      const side = tradedSide(day)
      return side ? [{ position: positionOf(day.ts), value: day.equity / YUAN_PER_UNIT, side }] : []
    }),
    series: [
      line(EQUITY_NAME, EquityColors[theme], equityPoints),
      line(benchmarkLabel(result, benchmark), ResearchChartColors.benchmark, benchmarkPoints),
    ].filter(hasNumbers),
  }
}
