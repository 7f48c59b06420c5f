/** A factor analysis: sorts the pool by the factor at each rebalancing and follows the groups until the next. */
import type { FactorParameters } from '../../../src/services/api/records/research'
import { dayIndexes, tradingDays } from '../../prices/calendar'
import { closesOf } from '../../prices/history'
import { instrumentsOf, type Instrument, type Market, type Size } from '../../prices/instruments'
import { chartOf, icCharts, icStatistics, type Period } from './informationCoefficient'
import { memoized } from './memo'
import { signalOf } from './source'
import {
  ascendingOrder,
  compound,
  correlation,
  DAYS_PER_YEAR,
  deviation,
  mean,
  performanceOf,
  ranks,
  ratio,
  round,
  runningSum,
  sample,
  sum,
} from '../../core/statistics'

const PREVIEW_POINTS = 120
const TOP_ROWS = 20

export const StockPools: Record<string, Size[]> = {
  沪深全A: ['large', 'mid', 'small'],
  沪深300: ['large'],
  中证500: ['mid'],
  中证1000: ['small'],
}

/**
 * The memo turns this into a JSON string and uses it as its key, so whatever can change a result
 * has to be a field here and has to survive JSON.
 */
interface AnalysisInput {
  market: Market
  code: string
  parameters: FactorParameters
}

/** The weights of a group's members, by their places in the pool. */
type Holdings = Map<number, number>

/**
 * `returns` has one entry for each day of the study, beginning with a 0 for the first day, so that
 * all portfolios and the benchmark can be matched by index. `turnover` is the average share of the
 * portfolio bought at a rebalancing.
 */
interface Portfolio {
  key: string
  returns: number[]
  turnover: number
}

function poolOf({ market, parameters }: AnalysisInput): Instrument[] {
  const all = instrumentsOf(market)
  // Without a list of symbols the test gives undefined, so the pool is empty rather than the whole
  // market.
  if (market === 'etf') return all.filter(({ symbol }) => parameters.symbols?.includes(symbol))
  // An instrument without a size passes whatever the pool is. One with a size needs a known pool
  // name, since an unknown one matches nothing.
  return all.filter(({ size }) => !size || StockPools[parameters.stock_pool ?? '']?.includes(size))
}

/**
 * Neighbouring periods share a day: the end of one is the start of the next. The last is cut short
 * at the final day, and that day starts none. Ten days with a cycle of 4 give 0 to 4, 4 to 8 and 8
 * to 9. The cycle must be above 0 for the loop to advance.
 */
function periodsOf(input: AnalysisInput, pool: Instrument[], days: number[]): Period[] {
  const signal = signalOf(input.code)
  const cycle = input.parameters.adjustment_cycle
  const closes = pool.map(closesOf)
  const periods: Period[] = []
  for (let first = 0; first < days.length - 1; first += cycle) {
    const [start, end] = [days[first], days[Math.min(first + cycle, days.length - 1)]]
    // The factor is read at the start day and the return runs from that day's close, so the two do
    // not overlap.
    const values = pool.map(instrument => signal(instrument, start))
    const returns = closes.map(series => series[end] / series[start] - 1)
    periods.push({ start, end, values, returns, valueRanks: ranks(values), returnRanks: ranks(returns) })
  }
  return periods
}

/** A member on the border of two groups is shared between them, so that a small pool leaves no group empty. */
function holdingsOf(order: number[], group: number, groupCount: number): Holdings {
  // The size may be a fraction. Five members in two groups give 2.5 each: group 0 holds ranks 0
  // and 1 at 0.4 and rank 2 at 0.2, and group 1 takes the other 0.2 of rank 2. The weights of a
  // group add up to 1.
  const size = order.length / groupCount
  const [from, to] = [group * size, (group + 1) * size]
  const holdings: Holdings = new Map()
  // Starting at the floor takes in a member that the previous group holds in part. The cap at the
  // list's length keeps a rounding error in `to` from reaching past the last member.
  for (let rank = Math.floor(from); rank < Math.min(to, order.length); rank += 1) {
    holdings.set(order[rank], (Math.min(to, rank + 1) - Math.max(from, rank)) / size)
  }
  return holdings
}

function groupsOf(periods: Period[], pool: Instrument[], groupCount: number): Portfolio[] {
  const closes = pool.map(closesOf)
  const orders = periods.map(period => ascendingOrder(period.values))
  return Array.from({ length: groupCount }, (_, group) => {
    const holdings = orders.map(order => holdingsOf(order, group, groupCount))
    // The first day has no earlier close in the study, hence the 0. Each period then adds the days
    // after its start up to its end, so the list lines up with the study's days as long as those
    // are consecutive indexes.
    const returns = [0]
    periods.forEach(({ start, end }, period) => {
      for (let day = start + 1; day <= end; day += 1) {
        let change = 0
        // The same weights are applied on each day of the period, so the group is treated as
        // brought back to them daily instead of drifting with prices.
        holdings[period].forEach(
          (weight, member) => (change += weight * (closes[member][day] / closes[member][day - 1] - 1)),
        )
        returns.push(change)
      }
    })
    // Because of the slice, `before` points at the holdings one period earlier. Only increases in
    // weight count: going from A and B at 0.5 each to B and C at 0.5 each gives 0.5. The first
    // purchase of the group is left out.
    const bought = holdings
      .slice(1)
      .map((held, before) =>
        sum([...held].map(([member, weight]) => Math.max(0, weight - (holdings[before].get(member) ?? 0)))),
      )
    return { key: `group_${group + 1}`, returns, turnover: mean(bought) }
  })
}

const minus = (first: number[], second: number[]) => first.map((value, index) => value - second[index])
const cumulative = (returns: number[]) => compound(returns).map(value => value - 1)
const percentText = (value: number) => `${(value * 100).toFixed(2)}%`

/**
 * Takes daily excess returns. The mean grows with the number of days and the deviation with its
 * root, so their ratio is annualized by the root.
 */
function informationRatio(excess: number[]): number {
  return round(ratio(mean(excess), deviation(excess)) * Math.sqrt(DAYS_PER_YEAR), 4)
}

function summaryRow({ key, returns, turnover }: Portfolio, benchmark: number[]) {
  const excess = minus(returns, benchmark)
  // The excess is compounded as if it were a portfolio of its own, which gives it a drawdown and a
  // volatility. Both series start from a level of 1.
  const [own, relative] = [returns, excess].map(changes => performanceOf(compound(changes), 1))
  return {
    group: key,
    annualizedReturn: percentText(own.annual_return),
    excessAnnualized: percentText(mean(excess) * DAYS_PER_YEAR),
    maxDrawdown: percentText(own.max_drawdown),
    excessMaxDrawdown: percentText(relative.max_drawdown),
    annualizedVolatility: percentText(own.volatility),
    excessAnnualizedVolatility: percentText(relative.volatility),
    turnoverRate: percentText(turnover),
    sharpeRatio: own.sharpe.toFixed(4),
    informationRatio: informationRatio(excess).toFixed(4),
  }
}

/**
 * The factor is computed afresh for the last day, because the values in the periods stop at the
 * last rebalancing.
 */
function topValues(input: AnalysisInput, pool: Instrument[], lastDay: number) {
  const signal = signalOf(input.code)
  const values = pool.map(instrument => signal(instrument, lastDay))
  // Mean and deviation cover the whole pool, not just the rows shown, so the standardized value
  // tells how far a member stands from all the others.
  const [centre, spread] = [mean(values), deviation(values)]
  return ascendingOrder(values)
    .reverse()
    .slice(0, TOP_ROWS)
    .map(member => ({
      symbol: pool[member].symbol,
      name: pool[member].name,
      raw_value: round(values[member]),
      value: round(ratio(values[member] - centre, spread)),
    }))
}

/** Charts and tables, which only an opened run needs. */
function detailsOf(input: AnalysisInput, { pool, days, dates, periods, portfolios, benchmark }: Study) {
  // The excess chart drops the last portfolio, which `studyOf` makes the long-short one. That is
  // already a difference of two groups, so the benchmark is not taken off it.
  const lines = (lineOf: (returns: number[]) => number[], shown = portfolios) =>
    chartOf(
      dates,
      shown.map(({ key, returns }) => ({ name: key, data: lineOf(returns) })),
    )
  return {
    return_chart: {
      return_chart: lines(cumulative),
      excess_chart: lines(returns => cumulative(minus(returns, benchmark)), portfolios.slice(0, -1)),
      simple_return_chart: lines(runningSum),
    },
    ic_charts: icCharts(periods),
    group_return_summary: {
      group_order: portfolios.map(({ key }) => key),
      by_key: Object.fromEntries(portfolios.map(portfolio => [portfolio.key, summaryRow(portfolio, benchmark)])),
    },
    last_date_top_factor: topValues(input, pool, days[days.length - 1]),
  }
}

type Study = ReturnType<typeof studyOf>

function studyOf(input: AnalysisInput) {
  const { period_start, period_end, group_number, factor_direction } = input.parameters
  const pool = poolOf(input)
  const days = dayIndexes(period_start, period_end)
  const calendar = tradingDays()
  const periods = periodsOf(input, pool, days)
  const groups = groupsOf(periods, pool, group_number)
  // Groups are built in ascending order of the factor, so the last holds the highest values. With
  // five groups the long side is group_5 and the short side group_1; a direction of -1 swaps them.
  // At least one group is needed.
  const ends = [groups[groups.length - 1], groups[0]]
  const [long, short] = factor_direction === -1 ? ends.reverse() : ends
  const longShort = {
    key: 'long_short',
    returns: minus(long.returns, short.returns),
    turnover: mean([long.turnover, short.turnover]),
  }
  // The groups have equal sizes, so their average is the equally weighted pool. In the case of
  // five members and two groups, the shared member has 0.2 in both, which averages to 0.2, or one
  // fifth.
  const benchmark = days.map((_, day) => mean(groups.map(group => group.returns[day])))
  // Keep the long-short portfolio last, since `detailsOf` cuts it off by its position.
  return {
    pool,
    days,
    dates: days.map(day => calendar[day]),
    periods,
    groups,
    long,
    portfolios: [...groups, longShort],
    benchmark,
  }
}

/**
 * The headline figures and the curve belong to the long group, not to the long-short portfolio.
 * The study stays in memory with the memoized result, for `details` to use.
 */
export const analyse = memoized((input: AnalysisInput) => {
  const study = studyOf(input)
  const { pool, dates, periods, groups, long, benchmark } = study
  const { total_return, annual_return, max_drawdown, sharpe } = performanceOf(compound(long.returns), 1)
  const annualReturns = groups.map(group => performanceOf(compound(group.returns), 1).annual_return)
  // Monotonicity compares annual returns with group numbers and ignores the sign: 2%, 4%, 6% and
  // 6%, 4%, 2% both give 1.
  const indicators = {
    ...icStatistics(periods),
    IR: informationRatio(minus(long.returns, benchmark)),
    monotonicity: round(
      Math.abs(
        correlation(
          annualReturns,
          groups.map((_, index) => index),
        ),
      ),
      2,
    ),
  }
  const { IC_mean, rank_ic_mean, IC_std, IC_IR, t_stat, p_value, monotonicity } = indicators
  const tabled = { IC_mean, Rank_IC: rank_ic_mean, IC_std, IC_IR, t_stat, p_value, monotonicity }
  const curve = cumulative(long.returns).map((value, day) => ({ t: dates[day], v: round(value) }))
  const headline = { total_return, annual_return, max_drawdown, sharpe }

  return {
    metrics: { ...headline, ...indicators, ic_ir: IC_IR, valid_sample_count: periods.length * pool.length },
    performance_preview: { ...headline, curve: sample(curve, PREVIEW_POINTS) },
    // Built anew at each call, as the memo holds this function and not what it returns.
    details: () => ({
      ...detailsOf(input, study),
      factor_data: Object.entries(tabled).map(([key, value]) => ({
        indicator: `factor.series.${key}`,
        factor_value: value,
      })),
    }),
  }
})
