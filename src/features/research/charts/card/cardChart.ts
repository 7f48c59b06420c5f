import { entriesOf, type ChartOption, type LegendSelection } from '../chartOption'
import { EQUITY_NAME, EquitySeriesIds } from '../equity/equityData'
import type { FactorSeries } from '../factor/factorSeries'
import { hasFactorLegend, type FactorChartSource } from '../factor/factorSource'

export type ChartLegendItem = Pick<FactorSeries, 'name' | 'color' | 'type'>

const USUAL_HEIGHT = 280
const LEGEND_HEIGHT = 22
const NARROW_UP_TO_PX = 550

const MarkerIds: unknown[] = [EquitySeriesIds.buy, EquitySeriesIds.sell, EquitySeriesIds.both]

export function cardChartHeight(source: FactorChartSource | undefined, width: number): number {
  if (!source) return USUAL_HEIGHT
  const mainHeight = width <= NARROW_UP_TO_PX ? 300 : 360
  return (source.key === 'return_chart' ? mainHeight : USUAL_HEIGHT) - (hasFactorLegend(source) ? LEGEND_HEIGHT : 0)
}

/** Series of one name are switched together, so they share an entry. */
export function legendItems(series: readonly FactorSeries[]): ChartLegendItem[] {
  return series
    .filter(({ name }, index) => series.findIndex(other => other.name === name) === index)
    .map(({ name, color, type }) => ({ name, color, type }))
}

/** The trade markers lie on the equity line and leave with it. They are emptied: a merge removes no series. */
export function withSelection(option: ChartOption, selected: LegendSelection): ChartOption {
  const [legend] = entriesOf(option.legend)
  if (!legend) return option

  const hidesMarkers = selected[EQUITY_NAME] === false
  const series = entriesOf(option.series).map(each =>
    hidesMarkers && MarkerIds.includes(each.id) ? { ...each, data: [] } : each,
  )
  return { ...option, legend: { ...legend, selected }, series }
}
