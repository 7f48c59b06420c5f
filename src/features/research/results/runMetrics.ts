/** Where the figures of a run are found: the gateway sends each in several places and under several names. */
import { objectOrEmpty, recordsIn, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { indicatorKey } from './format/labels'
import { isPresent, lastNumber, valueText } from './format/looseValues'
import { formatNumberText } from './format/numberText'

const DEFAULT_GROUP_COUNT = 5

/** Whose drawdown stands in for a missing one: the highest group's, or that of the group the factor points to. */
export type FactorDrawdownMode = 'source' | 'selected'

export function firstNumber(values: unknown[]): number | null {
  return values.map(toNumberOrNull).find(number => number !== null) ?? null
}

export function runMetric(value: unknown, key: string, aliases: readonly string[] = []): number | null {
  const run = objectOrEmpty(value)
  const sources = [objectOrEmpty(run.metrics), objectOrEmpty(run.performance_preview), run]
  return firstNumber(sources.flatMap(source => [key, ...aliases].map(name => source[name])))
}

/** The run's own mean Rank IC, which wins over the rounded one of its indicator rows. */
export function rankIcText(run: unknown): string | undefined {
  const mean = lastNumber(objectOrEmpty(objectOrEmpty(run).metrics).rank_ic_mean)
  return mean === null ? undefined : formatNumberText(mean, { fractionDigits: 4, preserveNegativeSign: true })
}

export function factorMetricMap(value: unknown): UnknownRecord {
  const run = objectOrEmpty(value)
  const indicators = recordsIn(run.factor_data)
    .map(row => [indicatorKey(valueText(row.indicator)), row.factor_value ?? row.factor1] as const)
    .filter(([key, figure]) => key !== '' && isPresent(figure))
  const map = {
    ...objectOrEmpty(run.metrics),
    ...objectOrEmpty(run.performance_preview),
    ...Object.fromEntries(indicators),
  }

  const rankIc = rankIcText(run)
  if (rankIc !== undefined) {
    map.Rank_IC = rankIc
    delete map.rank_ic_mean
    delete map.rank_ic
  }
  return map
}

export function hasOwnDrawdown(metrics: UnknownRecord): boolean {
  return isPresent(metrics.max_drawdown ?? metrics.maxDrawdown)
}

/** The plain figures of an analysis, completed from its group summary. */
export function factorSummaryMetrics(value: unknown, mode: FactorDrawdownMode = 'source'): UnknownRecord {
  const run = objectOrEmpty(value)
  const params = objectOrEmpty(run.params)
  const groups = objectOrEmpty(objectOrEmpty(run.group_return_summary).by_key)
  const top = objectOrEmpty(groups[`group_${toNumberOrNull(params.group_number) || DEFAULT_GROUP_COUNT}`])
  const selected = toNumberOrNull(params.factor_direction) === -1 ? objectOrEmpty(groups.group_1) : top

  const map = factorMetricMap(run)
  const complete = (key: string, figure: unknown) => {
    if (!isPresent(map[key]) && isPresent(figure)) map[key] = figure
  }
  complete('sharpe', selected.sharpeRatio)
  complete('annual_return', selected.annualizedReturn)
  if (!hasOwnDrawdown(map)) {
    const group = mode === 'selected' ? selected : top
    complete('max_drawdown', group.maxDrawdown ?? group.max_drawdown ?? top.maxDrawdown ?? top.max_drawdown)
  }
  return Object.fromEntries(Object.entries(map).filter(([, figure]) => figure === null || typeof figure !== 'object'))
}
