import type { ColorTheme } from '@/components/colors/themeTokens'
import { decimalsFor } from '@/features/research/charts/axes/axisLabels'
import type { ChartOption } from '@/features/research/charts/chartOption'
import { verticalGradient } from '@/features/research/charts/theme/colors'
import { plusIfGain } from '@/features/research/results/format/numberText'
import { buildChartTooltip, tooltipLook, type ChartTooltipContent } from '../charts/chartTooltip'
import { simulationChartPalette } from '../charts/palette'
import { formatFixedNumber, formatPercent } from '../format/numbers'
import { clockOf, type MinuteSeries } from './minuteSeries'

const AreaColors = {
  light: ['rgba(10,10,10,0.16)', 'rgba(10,10,10,0.01)'],
  dark: ['rgba(244,244,245,0.22)', 'rgba(244,244,245,0.01)'],
}

/** Of an axis, as the charting library divides it by default. */
const AXIS_INTERVALS = 5

const rateText = (equity: number, base: number, decimals?: number) =>
  plusIfGain(equity - base) + formatPercent((equity - base) / base, decimals)

function tooltipContent([time, equity]: MinuteSeries[number], base: number): ChartTooltipContent {
  const change = equity - base
  return {
    title: time.replace(/-/g, '/').replace('T', ' '),
    rows: [
      { label: '账户权益', text: `¥${formatFixedNumber(equity)}` },
      { label: '盈亏金额', text: `${plusIfGain(change)}¥${formatFixedNumber(change)}`, change },
      { label: '盈亏比例', text: rateText(equity, base), change },
    ],
  }
}

/** Gains are counted from the principal, or without one from the first point. */
export function minuteEquityChartOption(given: MinuteSeries, principal: number | null, theme: ColorTheme): ChartOption {
  const colors = simulationChartPalette(theme)
  // In whole cents: a difference that only binary rounding makes would fill the axes, and read as a loss of 0.00.
  const series = given.map(([time, equity]): MinuteSeries[number] => [time, Number(equity.toFixed(2))])
  const equities = series.map(([, equity]) => equity)
  const base = principal ?? equities[0]
  const axisLabel = { color: colors.axisLabel, fontSize: 11 }
  const [areaTop, areaBottom] = AreaColors[theme]
  /** Between two labels. In a few quiet minutes of a day it is far smaller than in all of it. */
  let step = 0
  // At ten million, a usual principal, a step of a few yuan is far less than a hundredth of a percent.
  const rateDecimals = () => decimalsFor((100 * step) / Math.abs(base), 2)
  return {
    animation: false,
    backgroundColor: 'transparent',
    // The library measures the labels: no font may cut a digit off.
    grid: { left: 12, right: 12, top: 24, bottom: 10, containLabel: true },
    // With a start or an end here, every refresh would undo the user's zoom.
    dataZoom: [
      {
        type: 'inside',
        xAxisIndex: 0,
        filterMode: 'filter',
        zoomOnMouseWheel: true,
        moveOnMouseMove: true,
        moveOnMouseWheel: false,
        preventDefaultMouseMove: true,
      },
    ],
    tooltip: {
      ...tooltipLook(colors, 12),
      formatter: buildChartTooltip(index => (series[index] ? tooltipContent(series[index], base) : null), theme),
    },
    xAxis: {
      type: 'category',
      data: series.map(([time]) => clockOf(time)),
      axisLine: { lineStyle: { color: colors.axisLine } },
      axisTick: { show: false },
      axisLabel: { ...axisLabel, hideOverlap: true, showMinLabel: true, showMaxLabel: true },
    },
    yAxis: [
      {
        type: 'value',
        scale: true,
        // Asked with what is in sight, at first and after each zoom. The end itself is left to the library.
        min(inSight: { min: number; max: number }) {
          step = (inSight.max - inSight.min) / AXIS_INTERVALS
          return null
        },
        axisLabel: { ...axisLabel, formatter: (equity: number) => formatFixedNumber(equity, decimalsFor(step)) },
        splitLine: { lineStyle: { color: colors.splitLine } },
      },
      {
        type: 'value',
        scale: true,
        axisLabel: { ...axisLabel, formatter: (equity: number) => rateText(equity, base, rateDecimals()) },
        splitLine: { show: false },
      },
    ],
    series: [
      {
        id: 'equity',
        type: 'line',
        data: equities,
        smooth: true,
        showSymbol: equities.length === 1,
        itemStyle: { color: colors.accent },
        lineStyle: { width: 2, color: colors.accent },
        areaStyle: { color: verticalGradient(areaTop, areaBottom) },
      },
      // Never seen: it gives the right axis the range and the ticks of the left. The library's own way to align them gives
      // a curve without a move another range.
      {
        id: 'rate-axis',
        type: 'line',
        data: equities,
        yAxisIndex: 1,
        symbol: 'none',
        silent: true,
        animation: false,
        lineStyle: { width: 0, opacity: 0 },
        tooltip: { show: false },
      },
    ],
  }
}
