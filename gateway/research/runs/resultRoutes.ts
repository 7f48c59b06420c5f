/** The pages, the curve and the bars of a backtest, as far as it has got. */
import { ownValue } from '../../../src/utils/values'
import { invalid } from '../../core/body'
import { cursorParts, limitOf, offsetOf } from '../../core/paging'
import { Refusal, type Call } from '../../core/routes'
import { dailyBars } from '../../prices/history'
import { findInstrument } from '../../prices/instruments'
import type { Area } from '../area'
import type { Books } from '../engine/backtest'
import { equityChart } from '../engine/backtestCurve'
import { accountSummary, logLines, symbolRows, tradeMarkers, tradeRows } from '../engine/backtestRows'
import { booksOf } from './runRecords'
import { hasEnded } from './runs'

const PATH = 'strategy-backtests/:run'
const MAX_ROWS = 500
/**
 * Both the default and the upper limit of max_points.
 */
export const MAX_POINTS = 2000

interface Filter {
  symbol: string | null
  matches(...texts: string[]): boolean
}

/**
 * The keys join a trade's side and its offset, where it has one: buy and open make buyopen, while
 * a trade without an offset is looked up as buy. This lets a search find trades by the Chinese
 * words.
 */
const SideWords: Record<string, string> = {
  buy: '买入',
  sell: '卖出',
  buyopen: '买开',
  buyclose: '买平',
  sellopen: '卖开',
  sellclose: '卖平',
}

/**
 * The keys are the values that the field parameter accepts. Each function filters before the route
 * cuts a page, so totals count matching rows only.
 */
const RowsByField: Record<string, (books: Books, filter: Filter) => unknown[]> = {
  symbol_performance: (books, { matches }) => symbolRows(books).filter(row => matches(row.symbol, row.name)),
  trades: (books, { symbol, matches }) =>
    tradeRows(books)
      .filter(row => !symbol || row.symbol === symbol)
      .filter(row =>
        matches(row.symbol, row.symbol_name, row.side, SideWords[row.side + (row.offset ?? '')], row.remark),
      ),
  logs: (books, { matches }) => logLines(books).filter(line => matches(line)),
  account_summary: books => [accountSummary(books)],
}

function filterOf(query: URLSearchParams): Filter {
  const wanted = (query.get('q') ?? '').trim().toLowerCase()
  // Without a search text, wanted is empty, and since every string includes the empty one, no row
  // is dropped.
  return { symbol: query.get('symbol'), matches: (...texts) => texts.some(text => text.toLowerCase().includes(wanted)) }
}

export function serveResults({ routes, state }: Area): void {
  /** A run that a test stored by hand has no books. */
  function backtestOf({ user, params }: Call) {
    const run = state.ownEntry(user.id, 'strategy_backtest', params.run)
    // daysDone limits the books to the days simulated so far, so a run under way shows only its
    // partial results.
    return { run, books: run.frozen && booksOf(state, run.frozen, run.daysDone) }
  }

  routes.add('GET', `${PATH}/result`, call => {
    const { run, books } = backtestOf(call)
    const field = call.query.get('field') ?? ''
    const rowsOf = ownValue(RowsByField, field)
    if (!rowsOf) throw invalid('field')

    const filter = filterOf(call.query)
    const rows = books ? rowsOf(books, filter) : []
    const offset = offsetOf(call.query)
    const page = rows.slice(offset, offset + limitOf(call.query, 100, MAX_ROWS))
    // With 250 rows, offset 100 and a page of 100, has_more is true because 200 is less than 250.
    // An offset past the end gives an empty page and false. The account summary is also a list, of
    // one row, but goes under data. Markers are added only to trades asked for by symbol.
    return {
      run_id: run.id,
      field,
      offset,
      total: rows.length,
      has_more: offset + page.length < rows.length,
      partial: !hasEnded(run),
      [field === 'account_summary' ? 'data' : 'items']: page,
      ...(books && field === 'trades' && filter.symbol && { trade_markers: tradeMarkers(books, filter.symbol) }),
    }
  })

  routes.add('GET', `${PATH}/chart`, call => {
    const { run, books } = backtestOf(call)
    const maxPoints = Number(call.query.get('max_points') ?? MAX_POINTS)
    // Text that is not a number becomes NaN and an empty value becomes 0, so both are refused
    // here.
    if (!Number.isInteger(maxPoints) || maxPoints < 2 || maxPoints > MAX_POINTS) throw invalid('max_points')
    // Only the leading day of each bound is used, so a time after it makes no difference. A
    // missing bound stays undefined.
    const [from, to] = ['from', 'to'].map(name => cursorParts(call.query, name, /^(\d{4}-\d{2}-\d{2})/)?.[0])
    const chart = books ? equityChart(books, maxPoints, from, to) : { points: [], trade_days: [] }
    return { run_id: run.id, strategy_id: run.value.strategy_id, ...chart, complete: hasEnded(run) }
  })

  routes.add('GET', `${PATH}/symbol-klines`, call => {
    const { books } = backtestOf(call)
    // The period comes from the books, so without them there is no range to read bars for.
    if (!books) throw new Refusal(422, 'STRATEGY_BACKTEST_PERIOD_UNAVAILABLE', '该回测没有记录回测区间')
    const instrument = findInstrument(call.query.get('symbol') ?? '')
    if (!instrument) throw new Refusal(404, 'symbol_not_found', '没有该标的的行情')

    const { period_start, period_end } = books.input.parameters
    // The bars cover the whole period of the parameters, even while the run has simulated only
    // part of it. The day is sent under the name timestamp.
    const bars = dailyBars(instrument, period_start, period_end).map(({ day, ...bar }) => ({ timestamp: day, ...bar }))
    return { symbol: instrument.symbol, name: instrument.name, period_start, period_end, bars }
  })
}
