import { objectOrEmpty } from '@/utils/values'
import { chartDates, chartSeries } from '../../results/factor/factorChartPayload'

/** A chart of a factor analysis as it came; the lists are the payload's own. */
export interface FactorChartSource {
  key: string
  dates: readonly unknown[]
  series: readonly unknown[]
}

/** Stands in for the option of a chart that is not shown yet. `chartHasData` can read it. */
type FactorChartHandle = { series: readonly unknown[] }

export type FactorChartKind = 'histogram' | 'bar' | 'autocorr' | 'ic-sequence' | 'line'

const KindsByKeyPart: readonly (readonly [string, FactorChartKind])[] = [
  ['_den_', 'histogram'],
  ['_decay', 'bar'],
  ['self_correlation', 'autocorr'],
  ['_seq', 'ic-sequence'],
]
const DateAxisChartKeys = ['return_chart', 'simple_return_chart', 'excess_chart', 'ic_seq_chart', 'rank_ic_seq_chart']

// Both are keyed by identity and vanish with the payload.
const sources = new WeakMap<object, FactorChartSource>()
const handlesByPayload = new WeakMap<object, Map<string, FactorChartHandle>>()

export function registerFactorSource(handleOrOption: object, source: FactorChartSource): void {
  sources.set(handleOrOption, source)
}

/** Looks up by identity: pass the handle or the built option itself, not a copy. */
export function factorChartSource(handleOrOption: object | null | undefined): FactorChartSource | undefined {
  return handleOrOption ? sources.get(handleOrOption) : undefined
}

/** The same payload and key always give the same handle, so a chart that has not changed is not built again. */
export function deferredFactorChart(value: unknown, key: string): FactorChartHandle {
  const payload = objectOrEmpty(value)
  const handles = handlesByPayload.get(payload) ?? new Map<string, FactorChartHandle>()
  const known = handles.get(key)
  if (known) return known

  const series = chartSeries(payload) ?? []
  const handle = { series }
  registerFactorSource(handle, { key, dates: chartDates(payload), series })
  handlesByPayload.set(payload, handles.set(key, handle))
  return handle
}

export function factorChartKind(key: string): FactorChartKind {
  return KindsByKeyPart.find(([part]) => key.includes(part))?.[1] ?? 'line'
}

export function isDateAxisChart(key: string): boolean {
  return key === '' || DateAxisChartKeys.includes(key)
}

export function hasFactorLegend({ key, series }: FactorChartSource): boolean {
  return series.length > 1 || (series.length === 1 && ['ic_decay_chart', 'rank_ic_decay_chart'].includes(key))
}
