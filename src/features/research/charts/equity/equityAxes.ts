/** The two y axes of the equity chart: equity on the left, and the same amounts as returns on the right. */
import { groupThousands, NO_VALUE } from '@/utils/text'
import { clamp } from '@/utils/values'
import { formatNumberText, withoutTrailingZeros } from '../../results/format/numberText'
import { visibleAxisExtents, type Extent, type ExtentSeries } from '../axes/extents'
import type { LegendSelection } from '../chartOption'
import { EQUITY_NAME, YUAN_PER_UNIT } from './equityData'

export interface EquityChartModel {
  /** The initial balance. */
  base: number | null
  window: readonly [from: number, to: number]
  benchmarkLabel: string
  /** Roughly the room between the two axes, in px. */
  plotWidth: number
  series: readonly [equity: ExtentSeries, benchmark: ExtentSeries, markers: ExtentSeries]
}

type EquityRanges = readonly [equity: Extent | null, returnPercent: Extent | null]

export const EQUITY_INTERVALS = 5

const returnPercent = (yuan: number, base: number) => 100 * (yuan / base - 1)

interface TickStep {
  /** 1, 2, 3, 5 or 10. */
  lead: number
  exponent: number
}

/** The step that the charting library chooses for an axis of this span. */
function tickStep([low, high]: Extent): TickStep {
  const rough = (high - low) / EQUITY_INTERVALS
  const exponent = Math.floor(Math.log10(rough))
  const lead = rough / 10 ** exponent
  return { lead: lead < 1.5 ? 1 : lead < 2.5 ? 2 : lead < 4 ? 3 : lead < 7 ? 5 : 10, exponent }
}

/** Divides where it can: 3 / 10 is 0.3, which 3 * 0.1 misses, and the library would then find no tick there. */
const tickAt = (count: number, { lead, exponent }: TickStep) =>
  exponent < 0 ? (count * lead) / 10 ** -exponent : count * lead * 10 ** exponent

/** No curve takes as many; amounts that are too large or too small to count with would never be done. */
const MAX_ROUNDS = 20

/**
 * With both ends on a tick, every label is a round amount and each return stands on the grid line of its equity.
 * A wider axis may get a coarser step, which its ends must then follow.
 */
function widenToTicks(extent: Extent): Extent {
  let step = tickStep(extent)
  let extraSteps = 0
  for (let round = 0; round < MAX_ROUNDS; round++) {
    const size = tickAt(1, step)
    const [first, last] = [Math.floor(extent[0] / size), Math.ceil(extent[1] / size) + extraSteps]
    const ends: Extent = [tickAt(first, step), tickAt(last, step)]
    const next = tickStep(ends)
    const nextSize = tickAt(1, next)
    if (nextSize === size) return ends
    // Too few of the coarser steps: the library would go back to the finer one.
    if (nextSize < size) extraSteps++
    else [step, extraSteps] = [next, 0]
  }
  return extent
}

export function visibleEquityRanges(
  model: EquityChartModel,
  timeRange = model.window,
  selection: LegendSelection = {},
): EquityRanges {
  const names = [EQUITY_NAME, model.benchmarkLabel, EQUITY_NAME]
  const series = model.series.map((each, index) => ({ ...each, visible: selection[names[index]] !== false }))
  const [extent] = visibleAxisExtents(series, timeRange, 1)
  if (!extent) return [null, null]

  const [low, high] = widenToTicks(extent)
  const { base } = model
  return [[low, high], base === null ? null : [returnPercent(low, base), returnPercent(high, base)]]
}

function axisNumberText(value: number, decimals: number, minimumDecimals: number): string {
  const [whole, fraction = ''] = withoutTrailingZeros(formatNumberText(value, { fractionDigits: decimals })).split('.')
  const shownFraction = fraction.padEnd(minimumDecimals, '0')
  return shownFraction ? `${whole}.${shownFraction}` : whole
}

const spanOf = (range: Extent | null) => (range ? range[1] - range[0] : 0)

/** The labels get as many decimals as it takes to tell neighbours apart. */
export function equityAxisRanges(model: EquityChartModel, [equity, returns]: EquityRanges) {
  const step = spanOf(equity) / EQUITY_INTERVALS
  const equityDecimals = step > 0 ? clamp(Math.ceil(Math.log10(YUAN_PER_UNIT / step)), 0, 20) : 4
  const returnDecimals = spanOf(returns) >= 0.05 ? 2 : spanOf(returns) >= 0.0005 ? 4 : 6

  const axis = (format: (yuan: number) => string) => ({
    min: equity?.[0] ?? null,
    max: equity?.[1] ?? null,
    axisLabel: { formatter: (yuan: number) => (Number.isFinite(yuan) ? format(yuan) : NO_VALUE) },
  })
  function returnText(yuan: number) {
    if (model.base === null) return NO_VALUE
    return `${groupThousands(axisNumberText(returnPercent(yuan, model.base), returnDecimals, 2))}%`
  }
  // Both count in yuan. An axis of percentages would find ticks of its own, a little off or one too many.
  return [axis(yuan => axisNumberText(yuan / YUAN_PER_UNIT, equityDecimals, 0)), axis(returnText)]
}
