/** Each indicator as a trace and as the parts of its legend. */
import type { Trace } from '@/features/research/charts/host/traces'
import { candleColors, KlineStyle, MovingAverageColors } from '@/features/research/charts/kline/klineStyle'
import type { Market, MarketBar } from '@/services/api/records/market'
import { NO_VALUE } from '@/utils/text'
import { barTurnover, cumulativeVwap, estimatedVwap, multiplierOf } from '../../bars/turnover'
import { volumeInLots } from '../../fields/fieldText'
import { ChartColors, type MarketChartInput } from '../chartInput'
import { formatRoundedChineseUnits } from '../chartNumbers'
import {
  averageFigures,
  defaultIndicatorParams,
  formatIndicatorValue,
  macdFigures,
  type Indicator,
  type IndicatorFigure,
  type IndicatorName,
} from '../indicators'
import { firstInSight, type BarWindow } from './geometry'
import { headingPart, legendTextWidth, type LegendPart } from './legends'

interface DrawnIndicator {
  trace: Trace
  parts: LegendPart[]
}

/**
 * The cache is emptied as a whole once it has grown past this, so it never holds more than one
 * entry above it.
 */
const REMEMBERED_WIDTHS = 10_000
const volumeTextWidths = new Map<number, number>()

/**
 * Goes by the bar's own open, not by the close before it. The caller picks the colour for an
 * unchanged bar, as volumes and prices use different ones.
 */
export function barColor({ open, close }: MarketBar, market: Market, unchanged: string): string {
  if (close === open) return unchanged
  return candleColors(market)[close > open ? 'up' : 'down']
}

/**
 * Values put into the trace must start at `firstIndex`: their entry 0 belongs to that bar, not to
 * bar 0.
 */
function emptyTrace(pane: number, window: BarWindow): Trace {
  return { id: `trace-${pane}`, gridIndex: pane, firstIndex: firstInSight(window), lines: [], bars: [] }
}

/** Bars of one look are drawn together. */
function barsByLook({ values, styleAt }: Required<IndicatorFigure>, window: BarWindow): Trace['bars'] {
  const first = firstInSight(window)
  const kinds: Trace['bars'] = []
  // `offset` counts from the first bar in sight, while `styleAt` expects the index among all bars.
  values.slice(first).forEach((value, offset, inSight) => {
    const { color, isHollow = false } = styleAt(first + offset)
    let kind = kinds.find(known => known.color === color && known.isHollow === isHollow)
    // A new kind starts with a null for each bar in sight, which keeps its values in their slots.
    // Volumes 5, 7, 6 coloured red, green, red become [5, null, 6] and [null, 7, null].
    if (!kind) kinds.push((kind = { color, isHollow, width: window.barWidth, values: inSight.map(() => null) }))
    kind.values[offset] = value
  })
  return kinds
}

/** From tick to tick nearly all volumes stay the same, and writing them all again was a tenth of a tick's cost. */
function volumeTextWidth(volume: number): number {
  if (volumeTextWidths.size > REMEMBERED_WIDTHS) volumeTextWidths.clear()
  const width = volumeTextWidths.get(volume) ?? legendTextWidth(formatRoundedChineseUnits(volume))
  volumeTextWidths.set(volume, width)
  return width
}

/**
 * Returns the value, not its width; the first one wins a tie. An empty list gives a maximum of
 * -Infinity, which is not found, and so null.
 */
function widestOf(values: number[], widthOf: (value: number) => number): number | null {
  const widths = values.map(widthOf)
  return values[widths.indexOf(Math.max(...widths))] ?? null
}

/**
 * `widest` is taken over all bars given, so the room reserved by the legend suffices wherever the
 * pointer goes. `textAt` and `colorAt` take the index among all bars.
 */
function valuePart(
  { title, values }: IndicatorFigure,
  name: IndicatorName,
  market: Market,
  colorAt: LegendPart['colorAt'],
) {
  const write = (value: number | null) => (value === null ? NO_VALUE : formatIndicatorValue(value, name, market))
  const known = values.filter(value => value !== null)
  // With fixed decimals an extreme has the longest text. In units it need not: 9,999 is longer than 1万.
  const widest =
    name === 'VOL' || known.length === 0
      ? write(widestOf(known, volumeTextWidth))
      : write(widestOf([Math.min(...known), Math.max(...known)], value => write(value).length))
  return { widest: `${title}: ${widest}`, textAt: (index: number) => `${title}: ${write(values[index])}`, colorAt }
}

/**
 * The averages are made from the converted values, so they share the unit of the bars. A volume of
 * 0 or null skips the conversion to lots and stays as it is.
 */
function volumeFigures({ bars, market, volume: mode, contractMultiplier }: MarketChartInput): IndicatorFigure[] {
  const multiplier = multiplierOf(market, contractMultiplier)
  const values = bars.map(bar =>
    mode === 'turnover' ? (barTurnover(bar, multiplier).value ?? null) : bar.volume && volumeInLots(bar.volume, market),
  )
  const styleAt = (index: number) => ({ color: barColor(bars[index], market, KlineStyle.volumeNeutral) })
  return [
    { title: mode === 'turnover' ? 'AMOUNT' : 'VOLUME', values, styleAt },
    ...averageFigures(values, defaultIndicatorParams('VOL')),
  ]
}

/**
 * Works on all bars, not just those in sight, so that an average at the left edge still has the
 * earlier closes behind it. addIndicatorSeries cuts the result to the window afterwards.
 */
export function runIndicator(name: IndicatorName, input: MarketChartInput): Indicator {
  if (name === 'VOL') return { name, figures: volumeFigures(input) }
  const closes = input.bars.map(bar => bar.close)
  return { name, figures: (name === 'MA' ? averageFigures : macdFigures)(closes, defaultIndicatorParams(name)) }
}

/**
 * MA needs no heading because its figures are already titled with their periods.
 */
const Headings = { MA: [], VOL: [`VOL(${defaultIndicatorParams('VOL').join(',')})`], MACD: ['MACD'] }

export function addIndicatorSeries(
  { name, figures }: Indicator,
  pane: number,
  input: MarketChartInput,
  window: BarWindow,
): DrawnIndicator {
  const trace = emptyTrace(pane, window)
  const parts = Headings[name].map(text => headingPart(text, ChartColors[input.theme].text))
  for (const figure of figures) {
    const { styleAt, values } = figure
    // Counts the lines pushed so far, so it must be read before the push below. Bars use up no
    // colour: the volume bars come first, yet MA5 still gets colour 0.
    const color = MovingAverageColors[trace.lines.length]
    if (styleAt) trace.bars.push(...barsByLook({ ...figure, styleAt }, window))
    else trace.lines.push({ color, width: KlineStyle.lineWidth, values: values.slice(trace.firstIndex) })
    // The legend part gets the uncut `figure`, since its index counts all bars, unlike the values
    // in the trace.
    parts.push(valuePart(figure, name, input.market, index => styleAt?.(index).color ?? color))
  }
  return { trace, parts }
}

/** The day's average price up to each minute. A future without a multiplier has none. */
export function intradayAverage(input: MarketChartInput, window: BarWindow): DrawnIndicator {
  const { bars, market } = input
  const trace = emptyTrace(0, window)
  const multiplier = multiplierOf(market, input.contractMultiplier)
  if (multiplier === null) return { trace, parts: [] }

  // One bar without turnover switches the whole day to the estimate, so the line never mixes two
  // methods.
  const averagesOf = bars.some(bar => bar.turnover === null) ? estimatedVwap : cumulativeVwap
  // Not cut to the window as in addIndicatorSeries: for an intraday window `firstSlot` is at most
  // 0, so `firstIndex` is 0 and the two agree.
  const values = averagesOf(bars, multiplier).map(({ vwap }) => vwap ?? null)
  return {
    trace: { ...trace, lines: [{ color: KlineStyle.average, width: KlineStyle.lineWidth, values }] },
    parts: [
      headingPart('AVP', ChartColors[input.theme].text),
      valuePart({ title: '均价', values }, 'MA', market, () => KlineStyle.average),
    ],
  }
}

/**
 * Covers the bars in sight, as the traces hold no others. The filter also drops the nulls with
 * which barsByLook fills the slots of other looks.
 */
export function valuesOfTrace({ lines, bars }: Trace): number[] {
  return ([] as (number | null)[])
    .concat(...[...lines, ...bars].map(({ values }) => values))
    .filter(value => value !== null)
}
