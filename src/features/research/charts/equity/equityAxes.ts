/** The two y axes of the equity chart: equity on the left, and the same heights as a return on the right. */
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

/** The step that the charting library chooses for an axis of this span. */
function tickStep([low, high]: Extent): number {
  const rough = (high - low) / EQUITY_INTERVALS
  const unit = 10 ** Math.floor(Math.log10(rough))
  const lead = rough / unit
  return unit * (lead < 1.5 ? 1 : lead < 2.5 ? 2 : lead < 4 ? 3 : lead < 7 ? 5 : 10)
}

/** With both ends on a tick, every label is a round amount and each return stands on the grid line of its equity. */
function widenToTicks(extent: Extent): Extent {
  let widened = extent
  // A wider axis may get a coarser step, which its ends must then follow.
  for (let round = 0; round < 3; round++) {
    const step = tickStep(widened)
    widened = [Math.floor(extent[0] / step) * step, Math.ceil(extent[1] / step) * step]
  }
  return widened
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
  return [[low, high], base === null ? null : [100 * (low / base - 1), 100 * (high / base - 1)]]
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

  const axis = (range: Extent | null, format: (value: number) => string) => ({
    min: range?.[0] ?? null,
    max: range?.[1] ?? null,
    axisLabel: { formatter: (value: number) => (Number.isFinite(value) ? format(value) : NO_VALUE) },
  })
  return [
    axis(equity, yuan => axisNumberText(yuan / YUAN_PER_UNIT, equityDecimals, 0)),
    axis(returns, percent =>
      model.base === null ? NO_VALUE : `${groupThousands(axisNumberText(percent, returnDecimals, 2))}%`,
    ),
  ]
}
