/*
 * Builds the chart option that draws the compared curves as lines over a numeric axis, where a
 * date is stood for by its place in the labels. Place 0 is the common start, so the first date is
 * at 1 and the axis formatters turn places back into text. Factor and strategy charts differ in
 * how ticks, values and symbols are set. The styles, points and factor date axis are separate
 * functions, so that highlighting and zooming can update a chart without a full rebuild. The theme
 * is applied last, to the finished option.
 */
import type { ColorTheme } from '@/components/colors/themeTokens'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { tickText } from '../../../charts/axes/axisLabels'
import { indexLabelInterval, sparseIndexLabelFormatter } from '../../../charts/axes/indexLabels'
import { sliderStyle } from '../../../charts/axes/zoomStyle'
import type { ZoomWindow } from '../../../charts/axes/zoomWindow'
import type { ChartOption } from '../../../charts/chartOption'
import { applyChartTheme } from '../../../charts/theme/chartTheme'
import { formatCandidateMetric } from '../../../results/tuning/candidateMetrics'
import { START_LABEL, type Comparison, type Curve } from './comparisonCurves'
import { comparisonTooltip } from './comparisonTooltip'

/**
 * Shared with the factor's zoom sync, which finds the slider by this id.
 */
export const TUNING_SLIDER_ID = 'mirt-tuning-slider'

const STEPS_PER_AXIS = 6
const DIMMED = 0.12
const Sides = { left: 20, right: 32 }

/** How the curves look while one of them, or none, is singled out. It merges into the chart and brings no points. */
export function curveStyles(curves: Curve[], highlightedId: string) {
  // An empty highlightedId means that none is singled out: all lines are 2 wide at 0.84 opacity.
  // Otherwise the chosen line is 3 wide and opaque, and the others drop to 0.12. The series id
  // lets the chart merge each style into the right curve, so it must match the one used when the
  // series was built.
  return curves.map(({ id, color }) => {
    const isHighlighted = id === highlightedId
    const isDimmed = highlightedId !== '' && !isHighlighted
    return {
      id,
      lineStyle: { color, width: isHighlighted ? 3 : 2, opacity: isHighlighted ? 1 : isDimmed ? DIMMED : 0.84 },
      itemStyle: { color, opacity: isDimmed ? DIMMED : 1 },
      blur: { lineStyle: { opacity: isDimmed ? DIMMED : 0.24 }, itemStyle: { opacity: isDimmed ? DIMMED : 0.4 } },
    }
  })
}

/** Each curve's points by their place on the axis, after the common start. */
export function curvePoints({ curves, labels }: Comparison) {
  // Gaps stay in as null y values, because the series relies on them to break its line.
  const positions = new Map(labels.map((label, position) => [label, position]))
  return curves.map(({ values }) => [
    { name: START_LABEL, x: 0, y: 0 },
    ...[...values].map(([time, y]) => ({ name: time, x: positions.get(time) ?? 0, y })),
  ])
}

function seriesOf(kind: ResearchAssetKind, comparison: Comparison) {
  const styles = curveStyles(comparison.curves, '')
  // Styles, points and curves are paired by index, so all three must keep the order of
  // comparison.curves. The start gets no symbol and no tooltip, since it is a shared origin and
  // not a date with a result.
  return curvePoints(comparison).map((points, index) => ({
    ...styles[index],
    name: comparison.curves[index].name,
    type: 'line',
    data: points.map(({ name, x, y }) => ({
      name,
      value: [x, y],
      ...(x === 0 && { symbolSize: 0, tooltip: { show: false } }),
    })),
    connectNulls: false,
    showSymbol: false,
    smooth: true,
    emphasis: { focus: 'series', lineStyle: { width: 3.2, opacity: 1 } },
    ...(kind === 'factor' && { symbol: 'circle', symbolSize: 5 }),
  }))
}

/** The ticks and labels of a factor's dates for what the zoom leaves in sight. */
export function factorDateAxis(labels: string[], zoom: ZoomWindow) {
  // Setting the smallest and largest interval to the same number keeps the chart from choosing its
  // own tick spacing, which could miss the places that the label formatter writes.
  const interval = indexLabelInterval(labels, zoom)
  return {
    interval,
    minInterval: interval,
    maxInterval: interval,
    splitNumber: STEPS_PER_AXIS,
    axisLabel: { formatter: sparseIndexLabelFormatter(labels, zoom) },
  }
}

function strategyDateAxis(labelTexts: string[]) {
  function formatter(value: number): string {
    // Ticks can fall between places, so they are rounded to the nearest one. Place 0 carries the
    // first date on a second line under the start label, and a place outside the list gets no
    // text.
    const position = Math.round(value)
    return position === 0 ? `${START_LABEL}\n${labelTexts[1]}` : (labelTexts[position] ?? '')
  }
  // The start isn't counted: 60 dates give a step of 10, and 3 dates give 1, since a step can't be
  // less than one place.
  const interval = Math.max(1, Math.ceil((labelTexts.length - 1) / STEPS_PER_AXIS))
  return { minInterval: 1, interval, axisLabel: { formatter } }
}

export function comparisonOption(kind: ResearchAssetKind, comparison: Comparison, theme: ColorTheme): ChartOption {
  const isFactor = kind === 'factor'
  const { labels, labelTexts } = comparison
  // The factor axis begins with the full window, and its sync recomputes it as the zoom changes;
  // the strategy axis has a fixed step.
  const dates = isFactor ? factorDateAxis(labels, [0, 100]) : strategyDateAxis(labelTexts)
  const endLabels = { showMinLabel: true, showMaxLabel: true, alignMinLabel: 'left', alignMaxLabel: 'right' }
  const valueText = (value: number) =>
    isFactor ? tickText(value, 2) : formatCandidateMetric(kind, 'total_return', value)
  // With no filtering, points outside the window stay in the series, so lines run on to the edge
  // of the plot instead of ending at the last visible point.
  const zoom = { filterMode: 'none', minValueSpan: 1 }

  // The label settings are merged by hand after dates is spread, because the axisLabel inside
  // dates would otherwise replace them whole. The axis maximum is at least 1, so the axis never
  // has zero length.
  const option = {
    animation: false,
    backgroundColor: 'transparent',
    grid: { ...Sides, top: 10, bottom: 42, containLabel: true },
    tooltip: { trigger: 'axis', confine: true, formatter: comparisonTooltip(kind, comparison) },
    xAxis: {
      type: 'value',
      min: 0,
      max: Math.max(1, labels.length - 1),
      splitLine: { show: false },
      axisTick: { show: false },
      ...dates,
      axisLabel: { hideOverlap: true, ...endLabels, ...dates.axisLabel },
    },
    yAxis: {
      type: 'value',
      scale: true,
      axisLine: { show: false },
      axisTick: { show: false },
      splitLine: { showMinLine: !isFactor, showMaxLine: !isFactor },
      axisLabel: { formatter: valueText },
    },
    dataZoom: [
      { id: 'mirt-tuning-inside', type: 'inside', ...zoom },
      { id: TUNING_SLIDER_ID, type: 'slider', ...zoom, ...Sides, bottom: 8, ...sliderStyle(theme) },
    ],
    series: seriesOf(kind, comparison),
  }
  return applyChartTheme(option, theme)
}
