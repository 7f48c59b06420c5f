import { KlineStyle } from '@/features/research/charts/kline/klineStyle'
import type { Market } from '@/services/api/records/market'
import { ChartColors, type MarketChartInput } from '../chartInput'
import { formatIndicatorValue, type Indicator, type IndicatorName } from '../indicators'
import type { BarWindow } from './geometry'

interface Extent {
  min: number
  max: number
}

const LABEL_STYLE = { color: KlineStyle.axis, fontSize: KlineStyle.fontSize }
/** The library would give it the crosshair's own faint colour. */
const POINTER_LABEL = { color: '#FFFFFF', backgroundColor: KlineStyle.baseline, padding: 4, borderRadius: 2 }

/** The longest round volume. */
const WIDEST_VOLUME_LABEL = '8000万'
/** An axis runs a little past its values, which can add a digit to its labels. */
const AXIS_OVERSHOOT = 1.2

/** From all bars, not only those in sight: their number depends on the room that these labels leave. */
export function widestValueLabels({ bars, market }: MarketChartInput, subs: readonly Indicator[]): string[] {
  const macdFigures = subs.find(({ name }) => name === 'MACD')?.figures ?? []
  const macdReach = Math.max(0, ...macdFigures.map(({ values }) => Math.max(...values.map(one => Math.abs(one ?? 0)))))
  const highest = Math.max(0, ...bars.map(bar => bar.high))
  return [
    formatIndicatorValue(AXIS_OVERSHOOT * highest, 'MA', market),
    formatIndicatorValue(-AXIS_OVERSHOOT * macdReach, 'MACD', market),
    WIDEST_VOLUME_LABEL,
  ]
}

function axisLines({ theme }: MarketChartInput, hasTicks: boolean) {
  const { line, grid } = ChartColors[theme]
  return {
    axisLine: { show: true, onZero: false, lineStyle: { color: line, width: 1 } },
    axisTick: { show: hasTicks, length: 3, lineStyle: { color: line } },
    splitLine: { show: true, lineStyle: { color: grid, width: 1, type: [2, 2] } },
  }
}

export function timeAxis(input: MarketChartInput, pane: number, isLast: boolean, labels: string[], window: BarWindow) {
  const { axisLine, axisTick, splitLine } = axisLines(input, isLast)
  const atLabels = { customValues: window.labelled, alignWithLabel: true }
  return {
    id: `time-${pane}`,
    type: 'category',
    gridIndex: pane,
    data: labels,
    min: window.firstSlot,
    boundaryGap: true,
    axisLine,
    axisTick: { ...axisTick, ...atLabels },
    splitLine: { ...splitLine, ...atLabels },
    axisLabel: { ...LABEL_STYLE, show: isLast, customValues: window.labelled },
    axisPointer: {
      show: true,
      snap: true,
      label: { ...POINTER_LABEL, show: isLast },
      lineStyle: { color: ChartColors[input.theme].crosshair, width: 1 },
    },
  }
}

/**
 * Rounding makes the averages of one and the same price differ by up to 1e-10; no price, and no average of some, moves by
 * so little. `isFlat` of the research charts goes by the size of the values, and a MACD that should be 0 has none.
 */
const SMALLEST_SPAN = 1e-6

/** With room above for the label of the highest price. Without values the axis stays blank. */
function boundsOf(values: readonly number[], startsAtZero: boolean) {
  if (values.length === 0) return { min: null, max: null }
  const [base, highest] = [startsAtZero ? 0 : Math.min(...values), Math.max(...values)]
  const isFlat = highest - base < SMALLEST_SPAN
  const span = isFlat ? Math.max(0.01 * Math.abs(highest), 0.01) : highest - base
  return { min: base - 0.1 * span, max: highest + 0.2 * span }
}

function labelWriters(market: Market) {
  const writerOf = (name: IndicatorName) => (value: number) => formatIndicatorValue(value, name, market)
  return { MA: writerOf('MA'), VOL: writerOf('VOL'), MACD: writerOf('MACD') }
}

// The functions in an axis are made once: one made anew would count as a change, and be sent with every tick.
const LabelWriters = { stock: labelWriters('stock'), etf: labelWriters('etf'), future: labelWriters('future') }

const pointerWriters = new WeakMap<(value: number) => string, (pointer: { value: number }) => string>()

function labelsBy(write: (value: number) => string, showsEnds: boolean) {
  if (!pointerWriters.has(write)) pointerWriters.set(write, ({ value }) => write(value))
  const ends = { showMinLabel: showsEnds, showMaxLabel: showsEnds }
  return {
    axisLabel: { ...LABEL_STYLE, ...ends, margin: 7, hideOverlap: true, formatter: write },
    axisPointer: { label: { ...POINTER_LABEL, formatter: pointerWriters.get(write) } },
  }
}

/** Its ends are no round values, so they get no labels. The price pane's values read like those of "MA". */
export function valueAxis(input: MarketChartInput, pane: number, name: IndicatorName, values: readonly number[]) {
  return {
    id: `value-${pane}`,
    type: 'value',
    gridIndex: pane,
    position: 'right',
    scale: true,
    splitNumber: 4,
    // A bar needs zero in sight.
    ...boundsOf(name === 'MACD' && values.length > 0 ? [0, ...values] : values, name === 'VOL'),
    ...axisLines(input, true),
    ...labelsBy(LabelWriters[input.market][name], false),
  }
}

/** As far above the previous close as below it. */
export function priceRangeAroundClose(prices: readonly number[], close: number): Extent {
  const halfWidth = 1.12 * Math.max(0.002 * close, ...prices.map(price => Math.abs(price - close)))
  const [from, to] = [Math.max(Number.EPSILON, close - halfWidth), close + halfWidth]
  return { min: from - 0.1 * (to - from), max: to + 0.1 * (to - from) }
}

const percentText = (value: number, close: number) => `${Number((100 * (value / close - 1)).toFixed(2)).toFixed(2)}%`

export function widestPercentLabel({ bars }: MarketChartInput, close: number): string {
  const prices = bars.map(bar => bar.close)
  return percentText(priceRangeAroundClose(prices, close).min, close)
}

/** The intraday price axis, and its twin on the left that reads in percent of the previous close. */
export function axesAroundClose(input: MarketChartInput, range: Extent, close: number) {
  const price = {
    ...valueAxis(input, 0, 'MA', []),
    ...range,
    interval: (range.max - range.min) / 4,
    ...labelsBy(LabelWriters[input.market].MA, true),
  }
  const percent = {
    ...price,
    id: 'percent',
    position: 'left',
    splitLine: { show: false },
    ...labelsBy(value => percentText(value, close), true),
  }
  return { price, percent }
}
