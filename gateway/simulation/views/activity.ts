/** Orders, trades and logs, the newest first. */
import { invalid, type Fields } from '../../core/body'
import { Bytes } from '../../core/routes'
import { addDays, marketDay, marketTimeText } from '../../core/time'
import { LogLevels } from '../books/books'
import { REJECT_REASON } from '../books/broker'
import { countIn, type Reading } from './reading'

/**
 * Keyed by the outcome of an order and spread into its row. The two markets number the same
 * outcome differently, so a new outcome needs an entry in both tables.
 */
const FuturesStates = {
  filled: { status: 2, message: '' },
  cancelled: { status: 3, message: '超时未成交，已撤单' },
  rejected: { status: -1, message: REJECT_REASON },
}
const StockStates = {
  filled: { status: 2 },
  cancelled: { status: 7, errCode: 2001 },
  rejected: { status: 9, errCode: 1007 },
}

/** The filter has codes of its own: an entry of level 3 would read as INFO. */
const FilterLevels = new Map([
  ['1', LogLevels.info],
  ['2', LogLevels.warn],
  ['3', LogLevels.debug],
  ['4', LogLevels.error],
])
/**
 * "all" is a span of about a hundred years, so it needs no case of its own.
 */
const DownloadDays = new Map(Object.entries({ today: 1, '3d': 3, '1w': 7, '1m': 30, '3m': 90, all: 36_500 }))

const sideOf = (quantity: number) => (quantity > 0 ? 0 : 1)

/**
 * The reversal works on the new array made by map; the books keep their order, on which new ids
 * depend.
 */
export function orders({ books, isFutures }: Reading) {
  const items = books.orders.map(({ id, at, code, quantity, isOpening, limit, outcome }) => ({
    orderId: id,
    side: sideOf(quantity),
    price: limit,
    quantity: Math.abs(quantity),
    filledQuantity: outcome === 'filled' ? Math.abs(quantity) : 0,
    dateTime: marketTimeText(at),
    ...(isFutures
      ? { orderBookId: code, effect: isOpening ? 0 : 1, ...FuturesStates[outcome] }
      : { symbol: code, ...StockStates[outcome] }),
  }))
  return { items: items.reverse() }
}

export function trades({ books, isFutures }: Reading) {
  const items = books.fills.map(({ order, price, amount, fee, closed }, index) => {
    // Numbered by the place in the books before the reversal, so a trade keeps its number when
    // later ones arrive.
    const [number, time] = [String(500_001 + index), marketTimeText(order.at)]
    const shared = { orderId: order.id, side: sideOf(order.quantity), price, volume: Math.abs(order.quantity) }
    if (!isFutures)
      return { ...shared, tradeNo: number, symbol: order.code, amount, commission: fee, gmtCreateTime: time }
    return {
      ...shared,
      tradeId: number,
      contractCode: order.code,
      direction: closed ? 1 : 0,
      closePnlOpenBasisPrice: closed?.price,
      closePnl: closed?.pnl,
      cost: fee,
      tradeDate: time.slice(0, 10),
      gmtCreateTime: time.slice(11),
    }
  })
  return { items: items.reverse() }
}

/** The page of orders or trades that the query asks for. */
export function filteredPage(items: Fields[], query: URLSearchParams) {
  // Codes are matched by any part of them, and an absent symbol becomes '', which every code
  // includes.
  const [symbol, status] = [(query.get('symbol') ?? '').toUpperCase(), query.get('status')]
  const found = items.filter(
    item =>
      String(item.symbol ?? item.orderBookId ?? item.contractCode).includes(symbol) &&
      (status === null || String(item.status) === status),
  )
  const skip = countIn(query, 'skip', 0)
  // The total counts all matches, not just the page, so a caller can tell whether more follow.
  return { items: found.slice(skip, skip + countIn(query, 'count', 20)), total: found.length }
}

/**
 * Filters run before the cut, so a page is full as long as enough entries match. It takes a single
 * level code; an unknown one matches nothing.
 */
export function logs({ books, query }: Reading) {
  const [levels, content] = [query.get('levels'), query.get('content') ?? '']
  // Days are compared as text, which works for YYYY-MM-DD; '' and '9999' leave the range open at
  // either end.
  const [firstDay, lastDay] = [query.get('startDate') ?? '', query.get('endDate') ?? '9999']
  const before = countIn(query, 'lastId', Infinity)
  const items = books.logs
    .filter(
      ({ id, level, text }) => id < before && text.includes(content) && (!levels || level === FilterLevels.get(levels)),
    )
    .filter(({ at }) => marketDay(at) >= firstDay && marketDay(at) <= lastDay)
    .reverse()
    .slice(0, countIn(query, 'count', 50))
    .map(({ id, at, level, text }) => ({ id, level, exhibitTime: marketTimeText(at), runInfo: text }))
  // The smallest id on the page, to be sent back as lastId for the next one; null when nothing
  // matched.
  return { items, lastId: items.at(-1)?.id ?? null }
}

/**
 * Unlike the pages, the file runs from the oldest entry to the newest.
 */
export function logFile({ books, now, query }: Reading): Bytes {
  const dayCount = DownloadDays.get(query.get('range') ?? 'all')
  if (!dayCount) throw invalid('range')
  // Today counts as one of the days: with "3d" on 18 June, the first is 16 June.
  const firstDay = addDays(marketDay(now), 1 - dayCount)
  const names = new Map(Object.entries(LogLevels).map(([name, level]) => [level, name.toUpperCase()]))
  const lines = books.logs
    .filter(({ at }) => marketDay(at) >= firstDay)
    .map(({ at, level, text }) => `${marketTimeText(at)} [${names.get(level) ?? level}] ${text}\n`)
  return new Bytes('text/plain; charset=utf-8', lines.join(''))
}
