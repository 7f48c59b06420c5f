import { isRecord, listOrEmpty, objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { fieldLabel } from '../format/labels'
import { isPresent } from '../format/looseValues'

type IcChartKind = 'bar' | 'histogram' | 'autocorr'

/** The IC charts of an analysis, in the order in which they are shown. */
export const IcChartTable: readonly (readonly [key: string, title: string, kind: IcChartKind])[] = [
  ['ic_decay_chart', 'IC 衰减', 'bar'],
  ['ic_den_chart', 'IC 分布', 'histogram'],
  ['ic_seq_chart', 'IC 序列', 'bar'],
  ['ic_self_correlation_chart', 'IC 自相关', 'autocorr'],
  ['rank_ic_decay_chart', 'Rank IC 衰减', 'bar'],
  ['rank_ic_den_chart', 'Rank IC 分布', 'histogram'],
  ['rank_ic_seq_chart', 'Rank IC 序列', 'bar'],
  ['rank_ic_self_correlation_chart', 'Rank IC 自相关', 'autocorr'],
]

interface FactorChartLeaf {
  key: string
  title: string
  dates: unknown[]
  series: unknown[]
}

/** The labels of a chart's x axis: the payload's own list. */
export function chartDates(payload: UnknownRecord): unknown[] {
  return listOrEmpty(objectOrEmpty(Array.isArray(payload.x) ? payload.x[0] : payload.xAxis).data)
}

/** Undefined for a record that is no chart. */
export function chartSeries(payload: UnknownRecord): unknown[] | undefined {
  return [payload.y, payload.series].find(Array.isArray)
}

/** The charts in a payload, which may nest them by name or wrap them in `option`. */
export function factorChartLeaves(value: unknown, key = ''): FactorChartLeaf[] {
  const payload = objectOrEmpty(value)
  if (isPresent(payload.option)) return factorChartLeaves(payload.option, key)

  const series = chartSeries(payload)
  if (series) return [{ key, title: fieldLabel(key) || '因子结果', dates: chartDates(payload), series }]
  return Object.entries(payload).flatMap(([name, member]) => (isRecord(member) ? factorChartLeaves(member, name) : []))
}
