/*
 * Translates the raw names of factor series into the labels shown to users, where a numbered group
 * comes before the label tables and an unknown name stays as it is.
 */
import { filledText, ownValue } from '@/utils/values'

const LongShortLabels: Record<string, string> = { long_short: '多空组合', long_short_2: '多空组合（两组）' }

const SeriesLabels: Record<string, string> = {
  ...LongShortLabels,
  'factor.series.ic': 'IC',
  'factor.series.rank_ic': 'Rank IC',
  'factor.series.cumulative_ic': '累计 IC',
  'factor.series.cumulative_rank_ic': '累计 Rank IC',
  'factor.series.density': '密度',
  'factor.axis.ic_value': 'IC',
  'factor.axis.autocorrelation': '自相关',
  'factor.series.lower_confidence': '置信下界',
  'factor.series.upper_confidence': '置信上界',
}

export function factorSeriesLabel(value: unknown, index: number, chartKey: string): string {
  const name = filledText(value)
  // The index counts from 0 and the label from 1, so a nameless third series is 序列 3.
  if (!name) return `序列 ${index + 1}`
  if (name === 'factor.axis.ic_value' && chartKey === 'rank_ic_decay_chart') return 'Rank IC'
  const group = /^group_?(\d+)$/i.exec(name)?.[1]
  // Only the table's own entries count, so a series named `constructor` keeps its name.
  return group ? `第 ${group} 组` : (ownValue(SeriesLabels, name) ?? name)
}

/** The shorter names of the return surface. */
export function groupSeriesLabel(value: unknown, index: number): string {
  const name = filledText(value)
  if (!name) return `第${index + 1}组`
  const group = /^group_?(\d+)$/.exec(name)?.[1]
  return group ? `第${group}组` : (ownValue(LongShortLabels, name) ?? name)
}
