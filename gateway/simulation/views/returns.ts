/** What the daily settlements say of an account. */
import { compound, DAYS_PER_YEAR, deviation, mean, ratio, round } from '../../core/statistics'
import type { Settlement } from '../books/books'

/** The trading days without which a figure would mislead. */
const NeededDays = {
  annual_return: 60,
  calmar_ratio: 60,
  sharpe_ratio: 20,
  sortino_ratio: 20,
  volatility: 20,
  downside_volatility: 20,
  var_95: 20,
  cvar_95: 20,
}

const returnsOf = (days: readonly Settlement[]) => days.map(day => day.ret)
/**
 * The last compounded value is the growth over all the days; with no days it falls back to 1, a
 * return of 0.
 */
const totalReturn = (days: readonly Settlement[]) => (compound(returnsOf(days)).at(-1) ?? 1) - 1

export function drawdownsOf(days: readonly Settlement[]): number[] {
  // Starts at the opening value of 1, so that a loss on the very first day already counts as a
  // drawdown.
  let peak = 1
  // The peak is raised before the division, so a new high gives exactly 0 and no depth is
  // positive. Returns of 0.1 and -0.1 give values of 1.1 and 0.99, hence depths of about 0 and
  // -0.1.
  return compound(returnsOf(days)).map(nav => nav / (peak = Math.max(peak, nav)) - 1)
}

/** The deepest first. One that begins on the first day has its peak on that day's morning. */
export function drawdownEpisodes(days: readonly Settlement[]) {
  const depths = drawdownsOf(days)
  // An episode starts where a negative depth follows one that is not. Before index 0 the lookup is
  // undefined, which compares as false, so the first day can start one.
  const firstDays = [...depths.keys()].filter(index => depths[index] < 0 && !(depths[index - 1] < 0))
  const episodes = firstDays.map(first => {
    // Searching for exactly 0 works because a value divided by itself is 1. For depths 0, -0.1,
    // -0.2, 0 the episode starts at 1, has its trough at 2 and recovers at 3: two days of fall,
    // one of recovery, three in total.
    const recovery = depths.indexOf(0, first)
    const isOpen = recovery < 0
    const depth = Math.min(...depths.slice(first, isOpen ? undefined : recovery))
    const trough = depths.indexOf(depth, first)
    return {
      peak_date: days[Math.max(0, first - 1)].day,
      trough_date: days[trough].day,
      recover_date: isOpen ? null : days[recovery].day,
      depth: round(depth),
      fall_days: trough - first + 1,
      recover_days: isOpen ? null : recovery - trough,
      total_days: (isOpen ? days.length - 1 : recovery) - first + 1,
    }
  })
  return episodes.sort((a, b) => a.depth - b.depth)
}

export function monthlyReturns(days: readonly Settlement[]) {
  // The set keeps the order of first appearance, so months follow the order of the days. A month
  // counts only the days passed in.
  return [...new Set(days.map(({ day }) => day.slice(0, 7)))].map(month => {
    const own = days.filter(({ day }) => day.startsWith(month))
    return { month, ret: round(totalReturn(own)), days: own.length }
  })
}

export function insufficientMetrics(have: number) {
  // With 30 days only the two metrics that need 60 are lacking.
  const lacking = Object.entries(NeededDays).filter(([, need]) => have < need)
  return Object.fromEntries(lacking.map(([metric, need]) => [metric, { need, have }]))
}

export function lifetimeMetrics(days: readonly Settlement[]): Record<string, number> {
  // Returns early because the figures below divide by the number of days and take extremes that an
  // empty list lacks.
  if (days.length === 0) return { trading_days: 0 }
  const returns = returnsOf(days)
  const depths = drawdownsOf(days)
  // Held at 0 or above, since a negative base with a fractional exponent would give NaN.
  const annual = Math.max(0, 1 + totalReturn(days)) ** (DAYS_PER_YEAR / days.length) - 1
  const volatility = deviation(returns) * Math.sqrt(DAYS_PER_YEAR)
  const downside = Math.sqrt(mean(returns.filter(ret => ret < 0).map(ret => ret ** 2)) * DAYS_PER_YEAR)
  // The worst twentieth, rounded up: 40 days give two. If those are -0.04 and -0.03, var_95 is
  // -0.03, the mildest of them, and cvar_95 is their mean, -0.035.
  const worstDays = [...returns].sort((a, b) => a - b).slice(0, Math.ceil(days.length * 0.05))
  const metrics = {
    total_return: totalReturn(days),
    annual_return: annual,
    volatility,
    downside_volatility: downside,
    sharpe_ratio: ratio(annual, volatility),
    sortino_ratio: ratio(annual, downside),
    calmar_ratio: ratio(annual, -Math.min(...depths)),
    max_drawdown: Math.min(...depths),
    current_drawdown: depths[depths.length - 1],
    max_underwater_days: Math.max(0, ...drawdownEpisodes(days).map(episode => episode.total_days)),
    var_95: Math.max(...worstDays),
    cvar_95: mean(worstDays),
    win_rate: returns.filter(ret => ret > 0).length / days.length,
    trading_days: days.length,
  }
  const lacking = insufficientMetrics(days.length)
  // Metrics are matched by name, so the keys above must be spelled as in NeededDays or they would
  // never be held back.
  const known = Object.entries(metrics).filter(([metric]) => !(metric in lacking))
  return Object.fromEntries(known.map(([metric, value]) => [metric, round(value)]))
}
