/*
 * Turns a merged chart and its run into one complete ECharts option. The raw lists are first read
 * into points, benchmark and trade days, and their times fix the time axis. From these comes the
 * model, which then feeds the axis ranges, the side margins, the tooltip and the marker style, so
 * it has to be built before them. The finished option is stored as the key to its model, and that
 * is how `equityChartModel` later finds the amounts behind a drawn chart.
 */
import { chartPalette, type ChartPalette } from '@/components/colors/chartPalette'
import type { ColorTheme } from '@/components/colors/themeTokens'
import { isFiniteNumber, objectOrEmpty } from '@/utils/values'
import { ResearchChartColors } from '../../results/format/colors'
import { beijingDay, parseResearchTime } from '../../results/format/researchTime'
import { dateLabelCount } from '../axes/axisLabels'
import { sliderStyle } from '../axes/zoomStyle'
import { linePointer } from '../theme/chartTheme'
import { areaGradient, withAlpha } from '../theme/colors'
import { EQUITY_INTERVALS, equityAxisRanges, visibleEquityRanges, type EquityChartModel } from './equityAxes'
import {
  benchmarkName,
  curvePoints,
  EQUITY_NAME,
  EquitySeriesIds,
  initialBalance,
  UNNAMED_BENCHMARK,
} from './equityData'
import { areMarkersCrowded, curveSeries, markerSeries } from './equitySeries'
import { equitySides, UsualSides } from './equitySides'
import { equityTooltip } from './equityTooltip'
import { dailyTradeDays, tradedSide } from './tradeDays'

export const EQUITY_SLIDER_ID = 'strategy-equity-slider'

const DAY_MS = 86_400_000

/**
 * Held weakly, so a model can be collected together with its option.
 */
const models = new WeakMap<object, EquityChartModel>()

/** Looks up by identity: pass the option that `strategyEquityOption` returned, not a copy. */
export function equityChartModel(option: object | null | undefined): EquityChartModel | undefined {
  return option ? models.get(option) : undefined
}

/** The extent may be wider than the points, but never cuts any off: its end may be a day, and mean all of it. */
function timeRange(extent: unknown, times: number[]) {
  const { from, to } = objectOrEmpty(extent)
  // Bounds that are absent or unreadable drop out here. With times 100 and 500 and an extent
  // ending at 400, the maximum stays 500.
  const known = [...times, parseResearchTime(from), parseResearchTime(to)].filter(isFiniteNumber)
  // With nothing known the list is empty and both ends come out undefined, which the wider element
  // type makes visible.
  const sorted: (number | undefined)[] = known.sort((a, b) => a - b)
  return { min: sorted[0], max: sorted[sorted.length - 1] }
}

function axisTitles({ axisLabel }: ChartPalette) {
  const look = { top: 24, textStyle: { fontSize: 10, fontWeight: 'normal', color: axisLabel } }
  return [
    { text: '账户净值/万', left: 4, ...look },
    { text: '收益率', right: 4, ...look },
  ]
}

function yAxes(ranges: ReturnType<typeof equityAxisRanges>, palette: ChartPalette) {
  // `axis` brings an `axisLabel` that holds just the formatter. The label is therefore rebuilt
  // after the spread, or the font and colour would be lost. `scale` matters when the ends are
  // null, as the library then need not include zero.
  const [equity, returns] = ranges.map(axis => ({
    type: 'value',
    scale: true,
    splitNumber: EQUITY_INTERVALS,
    ...axis,
    axisLabel: { fontSize: 10, color: palette.axisLabel, ...axis.axisLabel },
  }))
  // Both axes share the same ends and ticks, so the grid lines of the left one serve the right one
  // too.
  return [
    { ...equity, splitLine: { lineStyle: { color: palette.axisLine } } },
    { ...returns, splitLine: { show: false } },
  ]
}

/** The account's equity with its benchmark and the days it traded. `merged` comes from `mergeStrategyChart`. */
export function strategyEquityOption(merged: unknown, run: unknown, width: number, theme: ColorTheme = 'light') {
  const chart = objectOrEmpty(merged)
  const { market } = objectOrEmpty(run)
  const palette = chartPalette(theme)

  const points = curvePoints(chart.points)
  // Futures get no benchmark, even if the chart carries one. The empty list also keeps it out of
  // the times, the legend and the tooltip.
  const benchmark = market === 'future' ? [] : curvePoints(objectOrEmpty(chart.benchmark).points)
  // The name is an empty string when nothing is known, so `||` is needed where `??` would let it
  // through.
  const benchmarkLabel = benchmarkName(chart, run) || UNNAMED_BENCHMARK
  const tradeDays = dailyTradeDays(chart.trade_days)
  // Trade days count as well, so a marker before or after the curve still lies on the time axis.
  const times = [...points, ...benchmark].map(point => point.x).concat(tradeDays.map(day => day.ts))
  const { min, max } = timeRange(chart.extent, times)

  // The order of `series` is a contract: the axis code pairs it with legend names by index, the
  // tooltip reads the first two and the crowding test the third. An empty benchmark must therefore
  // keep its place. A width of 800 gives a `plotWidth` of 800 - 52 - 48 = 700.
  const model: EquityChartModel = {
    base: initialBalance(run),
    window: [min ?? 0, max ?? 0],
    benchmarkLabel,
    plotWidth: width - UsualSides.left - UsualSides.right,
    series: [
      { axisIndex: 0, kind: 'line', smooth: true, points },
      { axisIndex: 0, kind: 'line', smooth: true, points: benchmark },
      {
        axisIndex: 0,
        kind: 'scatter',
        points: tradeDays.filter(tradedSide).map(day => ({ x: day.ts, y: day.equity })),
      },
    ],
  }
  const equityLine = curveSeries(EquitySeriesIds.line, EQUITY_NAME, palette.accent, points)
  const benchmarkLines =
    benchmark.length > 0
      ? [curveSeries(EquitySeriesIds.benchmark, benchmarkLabel, ResearchChartColors.benchmark, benchmark)]
      : []
  // These ranges hold for the whole window with every curve shown, and the margins follow from
  // their labels.
  const ranges = equityAxisRanges(model, visibleEquityRanges(model))
  const sides = equitySides(ranges)
  const line = { lineStyle: { color: palette.axisLine } }
  // A day at most, but never more than the window: a run of six hours gives six hours.
  const shortestSpan = Math.min(DAY_MS, model.window[1] - model.window[0])
  // With `none` the points outside the zoom stay in the data, so a line runs on to the edge of the
  // plot instead of ending at its last visible point.
  const zoom = { xAxisIndex: 0, filterMode: 'none', minValueSpan: shortestSpan }

  const option = {
    animation: false,
    textStyle: { color: palette.tooltipText },
    title: axisTitles(palette),
    legend: {
      top: 0,
      left: 8,
      right: 8,
      data: [equityLine, ...benchmarkLines].map(series => series.name),
      icon: 'roundRect',
      itemWidth: 14,
      itemHeight: 4,
      textStyle: { fontSize: 10, color: palette.tooltipText },
      inactiveColor: withAlpha(palette.accent, '4d'),
      inactiveBorderWidth: 0,
    },
    grid: { ...sides, top: 48, bottom: 42 },
    tooltip: {
      trigger: 'axis',
      confine: true,
      backgroundColor: palette.tooltipSurface,
      borderColor: palette.tooltipBorder,
      borderWidth: 1,
      textStyle: { fontSize: 12, color: palette.tooltipText },
      axisPointer: linePointer(palette),
      formatter: equityTooltip(model, tradeDays, market, palette),
    },
    xAxis: {
      type: 'time',
      min,
      max,
      splitNumber: dateLabelCount(width),
      // The labels name days, so closer ticks would repeat one.
      minInterval: shortestSpan,
      axisLabel: {
        fontSize: 10,
        color: palette.axisLabel,
        hideOverlap: true,
        // Without it two dates may touch and read as one. Only what has a ground counts with its padding.
        backgroundColor: 'transparent',
        padding: [0, 4],
        formatter: (time: number) => beijingDay(time).replace(/-/g, '/'),
      },
      axisTick: { show: false },
      axisLine: line,
      splitLine: { show: true, ...line },
    },
    yAxis: yAxes(ranges, palette),
    dataZoom: [
      { id: 'strategy-equity-inside', type: 'inside', ...zoom },
      // With a place of its own it stays under the finger when the plot makes room for longer labels.
      { id: EQUITY_SLIDER_ID, type: 'slider', ...zoom, ...sides, width: 'auto', bottom: 0, ...sliderStyle(theme) },
    ],
    series: [
      { ...equityLine, areaStyle: { color: areaGradient(palette.accent) } },
      ...markerSeries(tradeDays, areMarkersCrowded(model, model.window)),
      ...benchmarkLines,
    ],
  }
  // The entry belongs to this very object, so spreading the option into a new one loses the model.
  models.set(option, model)
  return option
}
