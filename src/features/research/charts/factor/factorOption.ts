/*
 * Turns a factor chart source into a complete ECharts option and keeps it for reuse. The key of
 * the source decides the number format, the kind of series and whether the labels are dates; the
 * theme gives the colours. The series are built first, since the tooltip reads their names and
 * colours. Each finished option is also registered with its source, so that code holding only the
 * option can find the source again.
 */
import { SeriesColors } from '@/components/colors/chartPalette'
import type { ColorTheme } from '@/components/colors/themeTokens'
import { factorChartLeaves } from '../../results/factor/factorChartPayload'
import { lastNumber, valueText } from '../../results/format/looseValues'
import { formatNumberText } from '../../results/format/numberText'
import { axisValueLabel, dateAxisLabelFormatter, fixedDecimals, tickText } from '../axes/axisLabels'
import { allDatesValid, distinctDateCount, hasDuplicateDates } from '../axes/dateLabels'
import { sliderStyle } from '../axes/zoomStyle'
import { researchChartTheme } from '../theme/chartTheme'
import { factorSeries } from './factorSeries'
import { factorChartKind, isDateAxisChart, registerFactorSource, type FactorChartSource } from './factorSource'
import { factorTooltip } from './factorTooltip'

export type FactorChartOption = ReturnType<typeof buildFactorChartOption>

export const FACTOR_SLIDER_ID = 'mirt-factor-slider'

/**
 * Counted in characters: a date such as 2024/01/02 has 10 and keeps the narrow margins.
 */
const LONG_LABEL_LENGTH = 12

/**
 * Weak keys let the options go together with their source.
 */
const builtOptions = new WeakMap<FactorChartSource, Partial<Record<ColorTheme, FactorChartOption>>>()

/** Cumulative returns stay fractions: 0.12 on the axis, 0.1234 in the tooltip. */
const isNetValueChart = (key: string) => key === 'return_chart' || key === 'excess_chart'

/**
 * The caller passes the text for net values because axis and tooltip differ there: two decimals on
 * one, four in the other. Other charts use one format in both places.
 */
function valueFormatter(key: string, netValueText: (value: unknown) => string) {
  if (isNetValueChart(key)) return netValueText
  return (value: unknown) => formatNumberText(lastNumber(value), { percent: key === 'simple_return_chart' })
}

function buildFactorChartOption(source: FactorChartSource, theme: ColorTheme) {
  const { key, dates } = source
  const base = researchChartTheme(theme)
  // The colour of the axis labels also serves for the confidence bounds.
  const series = factorSeries(source, base.xAxis.axisLabel.color)

  const labelOf = (value: unknown) => axisValueLabel(value, isDateAxisChart(key))
  const hasDateLabels = isDateAxisChart(key) && allDatesValid(dates)
  // Different times on one day count once, so a chart of 09:30 and 15:00 of the same day cannot be
  // zoomed.
  const isZoomable = (hasDateLabels ? distinctDateCount(dates) : dates.length) >= 2
  const zoom = isZoomable ? { minValueSpan: 1, zoomLock: false } : { start: 0, end: 100, zoomLock: true }
  const hasLongLabels = dates.some(label => axisValueLabel(label).length > LONG_LABEL_LENGTH)
  // The right margin holds half of the last label, also at the largest font size.
  const margins = hasLongLabels ? { left: 28, right: 56 } : { left: 20, right: 38 }
  const axisFormatters = [valueFormatter(key, value => tickText(value, 2))]
  // The number of formatters sets the number of y axes. It must match `factorSeries`, which puts
  // series on axis 1 for this kind alone.
  if (factorChartKind(key) === 'ic-sequence') axisFormatters.push(value => formatNumberText(value))

  // In both axes the theme is spread first and its `axisLabel` is then replaced as a whole. That
  // is why the theme's label settings are spread in once more inside; without that they would be
  // lost.
  return {
    animation: false,
    color: [...SeriesColors],
    textStyle: base.textStyle,
    legend: { show: false },
    tooltip: {
      trigger: 'axis',
      confine: true,
      ...base.tooltip,
      formatter: factorTooltip(
        source,
        series,
        valueFormatter(key, value => fixedDecimals(value, 4)),
      ),
    },
    dataZoom: [
      { id: 'mirt-factor-inside', type: 'inside', filterMode: 'none', ...zoom },
      // The slider must not filter either: a line would end at the last point inside the window, not at its edge.
      {
        id: FACTOR_SLIDER_ID,
        type: 'slider',
        filterMode: 'none',
        ...zoom,
        ...margins,
        width: 'auto',
        bottom: 0,
        ...sliderStyle(theme),
      },
    ],
    grid: { ...margins, top: 12, bottom: 28, containLabel: true },
    xAxis: {
      type: 'category',
      data: dates.map(valueText),
      boundaryGap: !isNetValueChart(key),
      ...base.xAxis,
      axisLabel: {
        hideOverlap: true,
        ...(isZoomable && { showMinLabel: true, showMaxLabel: true }),
        formatter: hasDateLabels && hasDuplicateDates(dates) ? dateAxisLabelFormatter(dates) : labelOf,
        ...base.xAxis.axisLabel,
      },
      axisPointer: { label: { formatter: (pointer: { value: unknown }) => labelOf(pointer.value) } },
    },
    yAxis: axisFormatters.map((formatter, index) => ({
      type: 'value',
      scale: true,
      ...base.yAxis[index],
      axisLabel: { ...base.yAxis[index].axisLabel, formatter },
    })),
    series,
  }
}

/** Built at most once for each source and theme. */
export function factorChartOption(source: FactorChartSource, theme: ColorTheme = 'light'): FactorChartOption {
  const built = builtOptions.get(source) ?? {}
  const option = built[theme] ?? buildFactorChartOption(source, theme)
  // The spread keeps the option of the other theme, so switching back and forth builds nothing
  // new.
  builtOptions.set(source, { ...built, [theme]: option })
  registerFactorSource(option, source)
  // Callers with the same source and theme share this very object, so a change made to it would
  // reach all of them.
  return option
}

/** An option for every chart in a payload, each under its title. */
export function factorChartOptions(payload: unknown, key = '') {
  // The `key` given out is the title of the chart; the leaf's own key still picks its kind and
  // formats.
  return factorChartLeaves(payload, key).map(leaf => ({ key: leaf.title, option: factorChartOption(leaf) }))
}
