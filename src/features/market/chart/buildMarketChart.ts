/*
 * Computes the whole chart option for a set of bars, together with functions that read values back
 * by bar index. The steps depend on each other: indicators run first because their labels help
 * decide the right margin, the margins give the panes and the plot width, and that width gives the
 * window of visible slots. Series are then built for the window, legends take their room from the
 * panes, and the scales are fitted to what is in sight. Intraday charts differ throughout, with a
 * line, an average and, given a previous close, a percent axis.
 */
import { labelRoom } from '@/features/research/charts/axes/labelRoom'
import type { ChartOption } from '@/features/research/charts/chartOption'
import { KlineStyle } from '@/features/research/charts/kline/klineStyle'
import type { ChartReadoutItem } from '@/features/research/charts/readouts/readoutItem'
import { scaledFontSize } from '@/features/research/charts/theme/useFontScale'
import { beijingDateTime } from '@/features/research/results/format/researchTime'
import type { MarketBar } from '@/services/api/records/market'
import { parseMarketTime, toPositiveOrNull } from '../quotes/looseValues'
import { barReadoutHeader, type MarketChartHeader } from './barHeader'
import { CHART_FONT, ChartColors, type MarketChartInput } from './chartInput'
import { priceDecimals, type IndicatorName } from './indicators'
import {
  axesAroundClose,
  priceRangeAroundClose,
  timeAxis,
  valueAxis,
  widestPercentLabel,
  widestValueLabels,
} from './option/axes'
import { barWindow, firstInSight, MIN_PERCENT_AXIS_WIDTH, layoutChartPanes, priceAxisWidth } from './option/geometry'
import { addIndicatorSeries, intradayAverage, runIndicator, valuesOfTrace } from './option/indicatorSeries'
import { addPaneLegend, type PaneLegend } from './option/legends'
import { candleMarks, candleSeries, intradaySeries, riseAndFall } from './option/priceSeries'

export interface MarketChart {
  option: ChartOption
  /** Options of one shape can be merged into each other; another shape must replace the chart's. */
  shape: string
  /**
   * Empty for an index without a bar.
   */
  readout(index: number): ChartReadoutItem[]
  header(index: number): MarketChartHeader
  /** Null for the empty slots on either side of the bars. */
  indexForAxisValue(value: unknown): number | null
}

const MIN_LEGEND_WIDTH = 60
const QUIET_SERIES = { silent: false, emphasis: { disabled: true }, tooltip: { show: false } }

/**
 * Cuts year and seconds, so 2025-05-14 09:33:00 becomes 05-14 09:33. indexForAxisValue compares
 * axis values with this same text, so both must use one format.
 */
const labelOf = (bar: MarketBar) => beijingDateTime(bar.timestamp).slice(5, 16)

/** The tooltip only brings the crosshair; the values stand in the readouts. */
function crosshair(color: string) {
  const line = { color, width: 1 }
  return {
    tooltip: {
      show: true,
      showContent: false,
      renderMode: 'richText',
      trigger: 'axis',
      triggerOn: 'mousemove|click|mousewheel',
      axisPointer: { type: 'cross', snap: true, lineStyle: line, crossStyle: line },
    },
    axisPointer: { link: [{ xAxisIndex: 'all' }] },
  }
}

export function buildMarketChart(given: MarketChartInput): MarketChart {
  // A previous close that is not positive becomes null here, so the code below has only null to
  // test for.
  const input = { ...given, previousClose: toPositiveOrNull(given.previousClose) }
  const { bars } = input
  const colors = ChartColors[input.theme]
  const isIntraday = input.period === 'intraday'
  // Null also for an intraday chart without a previous close, which then gets a plain value axis
  // and no percent axis.
  const baseline = isIntraday ? input.previousClose : null
  const subNames: IndicatorName[] = isIntraday ? ['VOL'] : ['VOL', 'MACD']
  const subIndicators = subNames.map(name => runIndicator(name, input))

  const labelFont = { size: scaledFontSize(KlineStyle.fontSize, input.fontScale), family: CHART_FONT }
  // One margin serves all panes, so it must hold the widest label of the prices and of the
  // sub-indicators.
  const right = Math.max(
    priceAxisWidth(bars, priceDecimals(input.market)),
    labelRoom(widestValueLabels(input, subIndicators), labelFont),
  )
  const left =
    baseline === null
      ? 0
      : Math.max(MIN_PERCENT_AXIS_WIDTH, labelRoom([widestPercentLabel(input, baseline)], labelFont))
  const panes = layoutChartPanes(input.height, subNames.length, { left, right })
  // Kept at 1 or more, so that a chart narrower than its margins still gives a usable width.
  const plotWidth = Math.max(1, input.width - panes[0].left - right)
  const window = barWindow(bars.length, panes[0].left, plotWidth, isIntraday)
  // A category has the same index as its bar, which lets a numeric axis value serve as a bar
  // index. Slots before firstSlot or beyond the last bar get an empty label.
  const categories = Array.from({ length: window.categoryCount }, (_, index) =>
    index >= window.firstSlot && bars[index] ? labelOf(bars[index]) : '',
  )

  const main = isIntraday
    ? intradayAverage(input, window)
    : addIndicatorSeries(runIndicator('MA', input), 0, input, window)
  // Pane 0 belongs to the price, so the first sub-indicator goes into pane 1.
  const subs = subIndicators.map((one, above) => ({
    name: one.name,
    ...addIndicatorSeries(one, above + 1, input, window),
  }))
  const price = isIntraday ? intradaySeries(input, window) : candleSeries(input, window)

  // The order must be that of the panes, since each legend is paired with its pane by position.
  const paneLegends: PaneLegend[] = [
    { id: 'price-legend', parts: main.parts, minLines: 1 },
    ...subs.map(({ name, parts }) => ({ id: `legend-${name}`, parts, minLines: name === 'VOL' ? 3 : 2 })),
  ]
  const legendWidth = Math.max(MIN_LEGEND_WIDTH, plotWidth - 8)
  // The option takes its grids from these results and not from panes, because a legend that needs
  // more lines moves the top of its plot.
  const legends = paneLegends.map((legend, pane) => addPaneLegend(legend, panes[pane], legendWidth, colors.text))

  function valueScales() {
    // Bars out of sight are left out, so an old extreme does not flatten the visible prices. The
    // values of the main trace count too, as an average can lie beyond the bars.
    const inSight = bars.slice(firstInSight(window))
    // The intraday line shows closes alone, so highs and lows would only widen its scale.
    const barPrices = inSight.flatMap(bar => (isIntraday ? bar.close : [bar.low, bar.high]))
    const prices = [...barPrices, ...valuesOfTrace(main.trace)]
    const subAxes = subs.map(({ name, trace }) => valueAxis(input, trace.gridIndex, name, valuesOfTrace(trace)))
    if (baseline === null) return { yAxis: [valueAxis(input, 0, 'MA', prices), ...subAxes] }
    const range = priceRangeAroundClose(prices, baseline)
    const axes = axesAroundClose(input, range, baseline)
    // Last, so that each pane's own axis has the pane's number.
    return { yAxis: [axes.price, ...subAxes, axes.percent], visualMap: riseAndFall(baseline, range) }
  }

  const isBarIndex = (index: number) => bars[index] !== undefined

  // Takes either a slot number or a text. A number counts only if a bar stands there, so 160 is
  // null for 160 bars. A text may be an axis label or a time that parses to a bar's timestamp.
  function indexForAxisValue(value: unknown): number | null {
    if (typeof value !== 'string') return typeof value === 'number' && isBarIndex(value) ? value : null
    const time = parseMarketTime(value)
    const index = bars.findIndex(bar => labelOf(bar) === value || bar.timestamp === time)
    // When nothing matches, findIndex gives -1, where no bar stands, and the result is null.
    return isBarIndex(index) ? index : null
  }

  return {
    option: {
      animation: false,
      backgroundColor: 'transparent',
      textStyle: { color: colors.text, fontFamily: CHART_FONT, fontSize: KlineStyle.fontSize },
      ...crosshair(colors.crosshair),
      grid: legends.map(({ grid }, pane) => ({ id: `pane-${pane}`, ...grid })),
      xAxis: panes.map((_, pane) => timeAxis(input, pane, pane === subs.length, categories, window)),
      ...valueScales(),
      series: [{ ...price, ...QUIET_SERIES }],
      trace: [{ ...main.trace, ...(isIntraday ? {} : candleMarks(input, window)) }, ...subs.map(({ trace }) => trace)],
    },
    shape: `${price.type}:${baseline !== null}`,
    // The check comes first, so the legends are not asked about a slot without a bar.
    readout: index => (isBarIndex(index) ? legends.flatMap(legend => legend.readoutAt(index)) : []),
    header: index => barReadoutHeader(input, index),
    indexForAxisValue,
  }
}
