/** The last year's activity, counted from the bills. */
import type {
  ActivityDetail,
  ActivityMetric,
  BillingEntry,
  UsageInsights,
} from '../../src/services/api/records/billing'
import { sum } from '../core/statistics'
import { DAY_MS, isoTime } from '../core/time'
import { amountOf, dayOf, unitsOf } from './amounts'

/** What a bill's run reported besides its cost. It is counted here and never sent. */
export interface RunFacts {
  thinkingLevel?: string
  /** A fraction. */
  totalReturn?: number
  savedAsVersion?: boolean
}

/**
 * The date is mandatory here because every count below assigns a bill to a day.
 */
export type StoredBill = BillingEntry & { created_at: string; facts?: RunFacts }

const YEAR_DAYS = 365

/**
 * Takes what has been settled, not the amount charged, so an open bill counts only as far as it is
 * paid.
 */
const paidUnits = (bill: StoredBill) => unitsOf(bill.settled_amount)
/**
 * A tuning batch with three children counts as three runs, a bill without children as one.
 */
const runCount = (bill: StoredBill) => bill.children?.length ?? 1
const tokenCount = ({ usage }: StoredBill) =>
  sum([usage?.input, usage?.cacheRead, usage?.cacheWrite, usage?.output].map(count => count ?? 0))

/**
 * Missing and empty names are skipped. On a tie the name met first wins, because the map keeps
 * insertion order and the sort is stable; with bills stored newest first, that is the one used
 * most recently. Without any name the result is undefined.
 */
function mostFrequent(names: (string | undefined)[]) {
  const counts = new Map<string, number>()
  for (const name of names) if (name) counts.set(name, (counts.get(name) ?? 0) + 1)
  const [first] = [...counts].sort((a, b) => b[1] - a[1])
  return first && { name: first[0], count: first[1] }
}

export function activityOf(metric: ActivityMetric, allBills: StoredBill[], now: number): ActivityDetail {
  // Oldest day first: index 0 is 364 days ago and index 364 is today. The daily lists below share
  // these positions, so slice(-7) means the last seven days including today.
  const dates = Array.from({ length: YEAR_DAYS }, (_, index) => dayOf(now - (YEAR_DAYS - 1 - index) * DAY_MS))
  const inYear = (bills: StoredBill[]) => bills.filter(bill => dayOf(bill.created_at) >= dates[0])
  const ofCategory = (category: string) => allBills.filter(bill => bill.category === category)

  // Returns one total for each entry of `dates`, with 0 for days without bills. Bills outside the
  // year are added to the map but never read from it, so callers need no filter for the daily
  // figures.
  function daily(bills: StoredBill[], valueOf: (bill: StoredBill) => number): number[] {
    const totals = new Map<string, number>()
    for (const bill of bills)
      totals.set(dayOf(bill.created_at), (totals.get(dayOf(bill.created_at)) ?? 0) + valueOf(bill))
    return dates.map(date => totals.get(date) ?? 0)
  }

  // The lifetime figure sums the bills directly, since the daily list reaches back one year only.
  function researchCompute(category: string) {
    const units = daily(ofCategory(category), paidUnits)
    return {
      compute_lifetime: amountOf(sum(ofCategory(category).map(paidUnits))),
      compute_last_365_days: amountOf(sum(units)),
      compute_last_7_days: amountOf(sum(units.slice(-7))),
    }
  }

  function compute() {
    // Sums stay in whole units until `amountOf` writes them, which avoids the rounding errors of
    // adding decimal fractions.
    const units = daily(allBills, paidUnits)
    const insights: UsageInsights = {
      total_compute: amountOf(sum(units)),
      peak_daily_compute: amountOf(Math.max(...units)),
      research_compute: { factor: researchCompute('factor_backtest'), strategy: researchCompute('strategy_backtest') },
    }
    return { days: dates.map((date, index) => ({ date, compute: amountOf(units[index]) })), insights }
  }

  function token() {
    // The filter by year is needed here because the favourite model, the thinking level and the
    // searches are counted from the bills, not from the daily list.
    const bills = inYear(ofCategory('conversation'))
    const tokens = daily(bills, tokenCount)
    const thinking = mostFrequent(bills.map(bill => bill.facts?.thinkingLevel))
    const insights: UsageInsights = {
      total_tokens: sum(tokens),
      peak_daily_tokens: Math.max(...tokens),
      most_used_model: mostFrequent(bills.map(bill => bill.model_name ?? bill.model_id)),
      most_used_thinking: thinking && { id: thinking.name, count: thinking.count },
      web_search_count: sum(bills.map(bill => bill.search_count ?? 0)),
    }
    return { days: dates.map((date, index) => ({ date, tokens: tokens[index] })), insights }
  }

  function research(category: string) {
    const bills = inYear(ofCategory(category))
    const runs = daily(bills, runCount)
    // Several days may share the peak; lastIndexOf below picks the latest, so runs of 3, 5, 5, 2
    // name the third day. A peak of 0 gets no date.
    const peak = Math.max(...runs)
    const activeDays = runs.filter(count => count > 0).length
    // The empty array drops bills without a value but keeps a return of exactly 0.
    const returns = bills.flatMap(bill => bill.facts?.totalReturn ?? [])
    const memories = bills.flatMap(bill => bill.peak_rss_bytes ?? [])
    // Saved versions are counted over all bills of the category, unlike the other figures, which
    // cover the year. The length checks matter because Math.max of an empty list is -Infinity and
    // an average would divide by zero.
    const insights: UsageInsights = {
      peak_daily_runs: peak,
      peak_daily_runs_date: peak > 0 ? dates[runs.lastIndexOf(peak)] : undefined,
      runs_today: runs[runs.length - 1],
      runs_last_7_days: sum(runs.slice(-7)),
      runs_last_30_days: sum(runs.slice(-30)),
      total_runs: sum(runs),
      active_days: activeDays,
      average_runs_on_active_days: activeDays > 0 ? sum(runs) / activeDays : undefined,
      positive_return_runs: returns.filter(fraction => fraction > 0).length,
      versions_created: ofCategory(category).filter(bill => bill.facts?.savedAsVersion).length,
      max_total_return: returns.length > 0 ? Math.max(...returns) : undefined,
      max_peak_rss_bytes: memories.length > 0 ? Math.max(...memories) : undefined,
      avg_peak_rss_bytes: memories.length > 0 ? sum(memories) / memories.length : undefined,
    }
    return { days: dates.map((date, index) => ({ date, runs: runs[index] })), insights }
  }

  // Functions rather than results, so that only the requested metric is computed.
  const counters = {
    compute,
    token,
    factor: () => research('factor_backtest'),
    strategy: () => research('strategy_backtest'),
  }
  const range = { start_date: dates[0], end_date: dates[dates.length - 1] }
  return {
    ...counters[metric](),
    ...range,
    timezone: 'Asia/Shanghai',
    updated_at: isoTime(now),
    summary_status: 'ready',
  }
}
