/** The unit value above, and below it how far it lay under its peak. */
import { ChartRed } from '@/components/colors/chartPalette'
import type { ColorTheme } from '@/components/colors/themeTokens'
import { decimalsFor } from '@/features/research/charts/axes/axisLabels'
import { labelRoom } from '@/features/research/charts/axes/labelRoom'
import type { ChartOption } from '@/features/research/charts/chartOption'
import { verticalGradient } from '@/features/research/charts/theme/colors'
import { formatPercent } from '../format/numbers'
import type { NavSeries } from '../metrics/navSeries'
import { buildChartTooltip, tooltipLook, type ChartTooltipContent } from './chartTooltip'
import { simulationChartPalette } from './palette'

export const NAV_CHART_HEIGHT = 300

const NAV_PANE_HEIGHT = 0.58 * NAV_CHART_HEIGHT
const MAX_AXIS_DECIMALS = 8
const MIN_LEFT = 56

/** One more than it takes to tell four steps apart, as the ends of an axis are not round. */
const axisDecimals = (span: number, fewest: number) =>
  Math.min(MAX_AXIS_DECIMALS, decimalsFor(Math.abs(span) / 40, fewest))

const toSixDecimals = (value: number) => Number(value.toFixed(6))

/** Always holds 1, the line between gain and loss. */
function navRange(nav: number[]) {
  const [low, high] = [Math.min(1, ...nav), Math.max(1, ...nav)]
  const pad = 0.12 * (high - low) || 0.02
  return { min: toSixDecimals(low - pad), max: toSixDecimals(high + pad) }
}

function contentAt({ dates, nav, drawdown }: NavSeries, index: number): ChartTooltipContent | null {
  if (dates[index] === undefined) return null
  return {
    title: dates[index],
    rows: [
      { label: '净值', text: nav[index].toFixed(4) },
      { label: '当日', text: formatPercent(nav[index] / (nav[index - 1] ?? 1) - 1) },
      { label: '回撤', text: formatPercent(drawdown[index]) },
    ],
  }
}

export function navDrawdownChartOption(series: NavSeries, theme: ColorTheme): ChartOption {
  const colors = simulationChartPalette(theme, true)
  const range = navRange(series.nav)
  const deepest = toSixDecimals(1.15 * Math.min(0, ...series.drawdown)) || -0.01
  const navDecimals = axisDecimals(range.max - range.min, 3)
  const drawdownDecimals = axisDecimals(100 * deepest, 0)
  const navText = (value: number) => value.toFixed(navDecimals)
  const drawdownText = (value: number) => formatPercent(value, drawdownDecimals)
  // The small moves of a new account take many decimals.
  const left = Math.max(MIN_LEFT, labelRoom([navText(range.max), drawdownText(deepest)]))

  const labels = { color: colors.axisLabel, fontSize: 10 }
  const pointerLabel = { backgroundColor: colors.tooltipSurface, color: colors.tooltipText }
  const dateAxis = {
    type: 'category',
    data: series.dates,
    boundaryGap: false,
    axisLine: { lineStyle: { color: colors.axisLine } },
    axisTick: { show: false },
    axisPointer: { label: { show: false } },
  }
  const valueAxis = (format: (value: number) => string) => ({
    type: 'value',
    axisLine: { show: false },
    // An end of the axis may stand too close to the round step beside them.
    axisLabel: { ...labels, hideOverlap: true, formatter: format },
    axisPointer: { label: { formatter: ({ value }: { value: number }) => format(value) } },
    splitLine: { lineStyle: { color: colors.splitLine } },
  })

  return {
    animation: false,
    backgroundColor: 'transparent',
    grid: [
      { left, right: 16, top: 12, height: NAV_PANE_HEIGHT },
      { left, right: 16, top: NAV_PANE_HEIGHT + 46, bottom: 24 },
    ],
    axisPointer: { link: [{ xAxisIndex: 'all' }], label: pointerLabel },
    tooltip: {
      ...tooltipLook(colors, 11),
      axisPointer: { type: 'cross', label: pointerLabel },
      formatter: buildChartTooltip(index => contentAt(series, index), theme, true),
    },
    xAxis: [
      { ...dateAxis, gridIndex: 0, axisLabel: { show: false } },
      {
        ...dateAxis,
        gridIndex: 1,
        axisLabel: {
          ...labels,
          padding: [0, 6],
          hideOverlap: true,
          showMinLabel: true,
          showMaxLabel: true,
          // Centred on the last day, it would reach out of the chart.
          alignMaxLabel: 'right',
          formatter: (date: string) => date.replace(/^\d{4}-(?=\d{2}-\d{2}$)/, ''),
        },
      },
    ],
    yAxis: [
      { ...valueAxis(navText), ...range, gridIndex: 0, scale: true },
      {
        ...valueAxis(drawdownText),
        min: deepest,
        max: 0,
        gridIndex: 1,
        splitNumber: 2,
      },
    ],
    series: [
      {
        name: '单位净值',
        type: 'line',
        data: series.nav,
        showSymbol: series.nav.length <= 2,
        symbolSize: 5,
        itemStyle: { color: colors.accent },
        lineStyle: { color: colors.accent, width: 1.7 },
        areaStyle: { color: verticalGradient('#92929b38', '#92929b04') },
        markLine: {
          silent: true,
          symbol: 'none',
          label: { show: false },
          lineStyle: { type: 'dashed', color: colors.axisLabel, width: 1, opacity: 0.5 },
          data: [{ yAxis: 1 }],
        },
      },
      {
        name: '回撤',
        type: 'line',
        xAxisIndex: 1,
        yAxisIndex: 1,
        data: series.drawdown,
        showSymbol: false,
        itemStyle: { color: ChartRed },
        lineStyle: { color: ChartRed, width: 1.1, opacity: 0.85 },
        areaStyle: { color: ChartRed, opacity: 0.28 },
      },
    ],
  }
}
