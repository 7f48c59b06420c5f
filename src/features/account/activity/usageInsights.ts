/** The statistics under the heatmap. */
import { ThinkingLevelLabels } from '@/features/conversation/model/thinkingLevels'
import type { ActivityDetail, ActivityMetric, ResearchCompute } from '@/services/api/records/billing'
import { NO_VALUE } from '@/utils/text'
import { ownValue } from '@/utils/values'
import { compareBillingDecimals, formatDecimal4 } from '../amounts/billingDecimals'
import { formatGibibytes, formatNumber, textOrDash, type LabelValueRow } from '../amounts/measures'
import { tokenText } from '../amounts/usageLines'
import { averageOf, sumOfPlain } from './exactSums'

type Row = [label: string, value: string]
type DayField = 'compute' | 'tokens'

const DAY_MS = 86_400_000

/**
 * Only null and undefined become the dash. A count of 0 or an empty text still reaches `format`,
 * so a known zero is told as zero.
 */
function dashOr<Value>(value: Value | null | undefined, format: (value: Value) => string): string {
  return value == null ? NO_VALUE : format(value)
}

/**
 * A missing amount loses its unit along with its number, because the unit is added inside the
 * formatter. `tokens` below adds its unit outside, so "Token" stays even when there is no count.
 */
const compute = (amount?: string) => dashOr(amount, known => `${formatDecimal4(known)} 算力`)
const tokens = (count?: number) => `${tokenText(count)} Token`
const times = (count?: number) => dashOr(count, known => `${formatNumber(known, 0)} 次`)
const memory = (bytes?: number) => dashOr(bytes, known => formatGibibytes(known, 2))

/**
 * A day without the field gives NaN, which is not above 0, so it counts as idle just like a day of
 * 0.
 */
function activeDays({ days }: ActivityDetail, field: DayField): number {
  return days.filter(day => Number(day[field]) > 0).length
}

/** The latest day that reached the peak. */
function peakDate({ days }: ActivityDetail, field: DayField, peak: unknown): string {
  // A peak of 0 or none matches no day; otherwise a year without use would name one of its idle
  // days. Both sides become text first, since token counts are numbers and the comparison takes
  // only decimal texts. "0.20" still matches "0.2".
  const isPeak = (value: unknown) => Number(peak) > 0 && compareBillingDecimals(String(value), String(peak)) === 0
  const dates = days.filter(day => isPeak(day[field])).map(day => day.date)
  // Dates written year first sort as text in calendar order, so the last one is the latest. With
  // no match, `pop` gives undefined and the label says so in words.
  return dates.sort().pop() ?? '暂无'
}

/**
 * Picks the days of a window that includes its end day. For 7 days ending 2025-05-14 the start is
 * 2025-05-08, six days earlier. Days absent from the list are not filled in.
 */
function lastDays({ days, end_date }: ActivityDetail, count: number) {
  // Without an end date the last listed day closes the window, which relies on the list running
  // from old to new.
  const end = end_date || (days[days.length - 1]?.date ?? '')
  // Midnight is taken in UTC because `toISOString` answers in UTC. With local midnight the start
  // could slip by a day, depending on the time zone.
  const startMs = Date.parse(`${end}T00:00:00Z`) - (count - 1) * DAY_MS
  // Must come before `toISOString`, which throws on an invalid date. Without a readable end the
  // days are returned unfiltered.
  if (Number.isNaN(startMs)) return days
  const start = new Date(startMs).toISOString().slice(0, 10)
  return days.filter(day => day.date >= start && day.date <= end)
}

/**
 * A missing or empty record gives no rows, instead of three rows of dashes.
 */
function researchComputeRows(name: string, spent?: ResearchCompute): Row[] {
  if (!spent || Object.keys(spent).length === 0) return []
  return [
    [`${name}累计算力消耗`, compute(spent.compute_lifetime)],
    [`${name}近一年算力消耗`, compute(spent.compute_last_365_days)],
    [`${name}近 7 天算力消耗`, compute(spent.compute_last_7_days)],
  ]
}

function computeRows(detail: ActivityDetail): Row[] {
  const { total_compute, peak_daily_compute, research_compute } = detail.insights
  // Also the divisor of the daily average below, so idle days do not lower it.
  const dayCount = activeDays(detail, 'compute')
  const spentIn = (count: number) => compute(sumOfPlain(lastDays(detail, count).map(day => day.compute)))
  return [
    ['累计算力消耗（最近一年）', compute(total_compute)],
    [`单日算力峰值（${peakDate(detail, 'compute', peak_daily_compute)}）`, compute(peak_daily_compute)],
    ['算力消费天数（最近一年）', `${dayCount} 天`],
    ['日均算力消耗（按消费日）', compute(averageOf(total_compute, dayCount))],
    ['近 7 天算力消耗（含今天）', spentIn(7)],
    ['近 30 天算力消耗（含今天）', spentIn(30)],
    ...researchComputeRows('因子', research_compute?.factor),
    ...researchComputeRows('策略', research_compute?.strategy),
  ]
}

function tokenRows(detail: ActivityDetail): Row[] {
  const { total_tokens, peak_daily_tokens, most_used_model, most_used_thinking, web_search_count } = detail.insights
  // Divides the total in the daily average: 1,000 tokens over 3 days give 333. With 0 days,
  // `dayCount &&` passes the 0 on and the division never happens.
  const dayCount = activeDays(detail, 'tokens')
  // A day without a readable count adds 0; a single NaN would otherwise spoil the whole sum.
  const usedIn = (count: number) =>
    tokens(lastDays(detail, count).reduce((sum, day) => sum + (Number(day.tokens) || 0), 0))
  // An id without a label is shown as it came, and a missing one as a dash.
  const levelName = (id = '') => ownValue(ThinkingLevelLabels, id) ?? textOrDash(id)
  return [
    ['Token 总量（最近一年）', tokens(total_tokens)],
    [`单日 Token 峰值（${peakDate(detail, 'tokens', peak_daily_tokens)}）`, tokens(peak_daily_tokens)],
    ['Token 使用天数（最近一年）', `${dayCount} 天`],
    ['日均 Token 用量（按使用日）', tokens(dayCount && Math.round((total_tokens ?? 0) / dayCount))],
    ['近 7 天 Token 用量（含今天）', usedIn(7)],
    ['近 30 天 Token 用量（含今天）', usedIn(30)],
    ['最常用模型（最近一年）', dashOr(most_used_model, ({ name, count }) => `${textOrDash(name)} · ${times(count)}`)],
    ['最常用思考等级（最近一年）', dashOr(most_used_thinking, ({ id, count }) => `${levelName(id)} · ${times(count)}`)],
    ['已发出联网搜索次数（最近一年）', times(web_search_count)],
  ]
}

/**
 * Unlike the compute and token rows, these take their sums and the date of the peak ready-made
 * from `insights` and never look at `days`. The highest return arrives as a fraction, so 0.1234 is
 * shown as "12.34%".
 */
function runRows({ insights }: ActivityDetail, subject: string, returnName: string): Row[] {
  return [
    [`${subject}单日运行次数峰值（${insights.peak_daily_runs_date || '暂无'}）`, times(insights.peak_daily_runs)],
    [`今天${subject}运行次数`, times(insights.runs_today)],
    [`近 7 天${subject}运行次数（含今天）`, times(insights.runs_last_7_days)],
    [`近 30 天${subject}运行次数（含今天）`, times(insights.runs_last_30_days)],
    [`最近一年${subject}运行次数`, times(insights.total_runs)],
    [`${subject}日均（按运行日）`, dashOr(insights.average_runs_on_active_days, runs => `${formatNumber(runs)} 次`)],
    ['运行天数（最近一年）', dashOr(insights.active_days, days => `${textOrDash(days)} 天`)],
    ['正收益运行次数（最近一年）', times(insights.positive_return_runs)],
    ['累计创建命名版本数', formatNumber(insights.versions_created, 0)],
    [
      `最高${returnName}（最近一年）`,
      dashOr(insights.max_total_return, fraction => `${formatNumber(100 * fraction)}%`),
    ],
    ['最高峰值内存（最近一年）', memory(insights.max_peak_rss_bytes)],
    ['平均峰值内存（最近一年）', memory(insights.avg_peak_rss_bytes)],
  ]
}

/**
 * Typed as a full record, so a metric added to `ActivityMetric` fails to compile until it has its
 * rows here.
 */
const RowsOfMetric: Record<ActivityMetric, (detail: ActivityDetail) => Row[]> = {
  compute: computeRows,
  token: tokenRows,
  factor: detail => runRows(detail, '因子分析', '因子收益'),
  strategy: detail => runRows(detail, '策略回测', '回测收益'),
}

export function usageInsightRows(detail: ActivityDetail, metric: ActivityMetric): LabelValueRow[] {
  return RowsOfMetric[metric](detail).map(([label, value]) => ({ label, value }))
}
