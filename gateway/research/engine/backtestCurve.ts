/** A backtest's equity curve and the figures that are read from it. */
import { closesOf } from '../../prices/history'
import { BenchmarkSymbols, findInstrument } from '../../prices/instruments'
import type { Books, DayClose } from './backtest'
import { groupBy, sideLabel, tradeRows } from './backtestRows'
import { performanceOf, RISK_FREE_RATE, round, sample, sum } from '../../core/statistics'

const PREVIEW_POINTS = 120

/**
 * Needs only the day and the equity, so that benchmark points can pass through it as well. Each
 * point is stamped 15:00 at +08:00.
 */
export function equityPoint({ day, equity }: Pick<DayClose, 'day' | 'equity'>) {
  return { ts: `${day}T15:00:00+08:00`, equity }
}

/** What the initial balance would have become in the benchmark. Futures have none. */
function benchmarkCloses({ input, closes }: Books) {
  const index = findInstrument(BenchmarkSymbols[input.parameters.standard_symbol ?? ''])
  if (!index || input.market === 'future' || !closes.length) return undefined
  const levels = closesOf(index)
  // The units are bought at the close before the first day, so that the benchmark's move on that
  // day counts too. A balance of 1,000,000 at a level of 4,000 gives 250 units, worth 1,010,000 at
  // 4,040.
  const units = input.parameters.init_balance / levels[Math.max(0, closes[0].dayIndex - 1)]
  return closes.map(({ day, dayIndex }) => ({ day, equity: round(units * levels[dayIndex], 2) }))
}

export function backtestMetrics(books: Books) {
  const { input, closes, fills, dividends } = books
  const start = input.parameters.init_balance
  // The account and the benchmark go through the same calculation from the same starting balance,
  // which keeps their returns comparable.
  const performance = (days: { equity: number }[]) =>
    performanceOf(
      days.map(day => day.equity),
      start,
    )
  const benchmarkDays = benchmarkCloses(books)
  const benchmark = benchmarkDays && performance(benchmarkDays)
  // Books without a closed day report the initial balance.
  const equity = closes[closes.length - 1]?.equity ?? start
  // The benchmark and dividend fields are absent, not 0, where they do not apply. The trade count
  // is one of fills, so buying and later selling a holding counts as 2.
  return {
    ...performance(closes),
    risk_free_rate: RISK_FREE_RATE,
    trade_count: fills.length,
    final_equity: equity,
    current_equity: equity,
    ...(benchmark && { benchmark_return: benchmark.total_return, benchmark_return_year: benchmark.annual_return }),
    ...(input.market === 'stock' && {
      cash_dividend_count: dividends.length,
      cash_dividend_total: round(sum(dividends.map(paid => paid.amount)), 2),
    }),
  }
}

export function backtestPreview(books: Books) {
  const { total_return, sharpe, max_drawdown } = backtestMetrics(books)
  const { length } = books.closes
  const curve = sample(books.closes, PREVIEW_POINTS).map(equityPoint)
  // `source_count` is the number of days before sampling, so a reader can tell how much the curve
  // was thinned.
  return { total_return, sharpe, max_drawdown, curve, source_count: length, sampled: length > PREVIEW_POINTS }
}

function tradeDays(books: Books, closes: DayClose[]) {
  const rows = tradeRows(books)
  // Fills and rows are paired by index. This holds because `tradeRows` returns one row for each
  // fill in the same order; filtering or sorting there would mix them up.
  const trades = books.fills.map((fill, index) => ({ fill, row: rows[index] }))
  const byDay = groupBy(trades, trade => trade.fill.dayIndex)
  // Days without a fill are left out of the list.
  return closes.flatMap(close => {
    const ofDay = byDay.get(close.dayIndex)
    if (!ofDay) return []
    const bySide = [...groupBy(ofDay, trade => sideLabel(trade.fill))]
    // A fill never has a quantity of 0, so whatever is not a purchase is a sale.
    const buyCount = ofDay.filter(trade => trade.fill.quantity > 0).length
    return {
      day: close.day,
      ...equityPoint(close),
      buy_count: buyCount,
      sell_count: ofDay.length - buyCount,
      counts: Object.fromEntries(bySide.map(([label, ofSide]) => [label, ofSide.length])),
      total: ofDay.length,
      trades: ofDay.map(trade => trade.row),
    }
  })
}

export function equityChart(books: Books, maxPoints: number, from?: string, to?: string) {
  const { period_start, period_end, standard_symbol } = books.input.parameters
  const range = { from: from ?? period_start, to: to ?? period_end }
  // Days are compared as text, which follows the calendar for dates written year first with
  // leading zeros. Both ends are included.
  const inRange = <Day extends { day: string }>(days: Day[]) =>
    days.filter(({ day }) => day >= range.from && day <= range.to)
  const closes = inRange(books.closes)
  // The benchmark is worked out over all the books and cut afterwards. Cutting first would start
  // it again from the initial balance at the left edge of the chart, out of step with the equity.
  const benchmark = benchmarkCloses(books)
  // Only the curves are sampled. The trade days come from all closes in the range, so no trade is
  // lost by thinning.
  return {
    points: sample(closes, maxPoints).map(equityPoint),
    trade_days: tradeDays(books, closes),
    ...(benchmark && {
      benchmark: { standard_symbol, points: sample(inRange(benchmark), maxPoints).map(equityPoint) },
    }),
    range,
    extent: { from: period_start, to: period_end },
    sampled: closes.length > maxPoints,
    source_count: closes.length,
    total_count: books.closes.length,
  }
}
