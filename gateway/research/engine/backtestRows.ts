/** The rows of a backtest's result pages. */
import { tradingDays } from '../../prices/calendar'
import { closesOf } from '../../prices/history'
import type { Books, Fill } from './backtest'
import { round, sum } from '../../core/statistics'

/**
 * Groups come in the order in which their keys first appear, and items keep their order within a
 * group. Keys are compared as in a Map, so an object matches only itself. `keyOf` may run twice
 * for an item and should have no side effects.
 */
export function groupBy<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>()
  for (const item of items) {
    const group = groups.get(keyOf(item))
    if (group) group.push(item)
    else groups.set(keyOf(item), [item])
  }
  return groups
}

export function sideLabel({ instrument, quantity, isOpening }: Fill): string {
  if (instrument.market !== 'future') return quantity > 0 ? '买入' : '卖出'
  // For futures, purchase and opening are independent: buying to open starts a long position,
  // while buying to close ends a short one.
  return (quantity > 0 ? '买' : '卖') + (isOpening ? '开' : '平')
}

function fillTime({ input }: Books, fill: Fill): string {
  // The text ends in the middle of the minutes, and the next line adds their last digit. A stock
  // fills at 09:30 on daily bars and at 09:35 on minute bars, a future at 09:00 or 09:05.
  const hour = input.market === 'future' ? '09:0' : '09:3'
  return `${tradingDays()[fill.dayIndex]} ${hour}${input.parameters.frequency === '1M' ? 5 : 0}:00`
}

/**
 * The order number is the fill's place in the books plus 100001. `booksAfter` cuts fills from the
 * end only, so a trade keeps its number while the books grow.
 */
export function tradeRows(books: Books) {
  return books.fills.map((fill, index) => ({
    display_ts: fillTime(books, fill),
    symbol: fill.instrument.symbol,
    symbol_name: fill.instrument.name,
    order_id: String(100001 + index),
    side: fill.quantity > 0 ? 'buy' : 'sell',
    ...(books.input.market === 'future' && { offset: fill.isOpening ? 'open' : 'close' }),
    price: fill.price,
    quantity: Math.abs(fill.quantity),
    commission: fill.fee,
    remark: fill.reason,
  }))
}

export function tradeMarkers(books: Books, symbol: string) {
  // Rows are built before filtering, and each fill makes a marker of its own with a count of 1.
  // The day is the first ten characters of the display time.
  return tradeRows(books)
    .filter(trade => trade.symbol === symbol)
    .map(({ display_ts, side, offset }) => ({ day: display_ts.slice(0, 10), side, offset, count: 1 }))
}

/** With fees, dividends and open positions, so that the rows add up to the account's profit. */
export function symbolRows({ input, closes, fills, dividends }: Books) {
  const rows = [...groupBy(fills, fill => fill.instrument)].map(([instrument, own]) => {
    // Reading the last close without a check works because fills exist only where a day has been
    // closed.
    const lastPrice = closesOf(instrument)[closes[closes.length - 1].dayIndex]
    // Each fill is valued against the last price, which covers closed and open quantities alike.
    // Buying 100 at 10 and selling them at 12 with a last price of 15 gives 500 - 300 = 200,
    // before fees; the last price cancels out once the position is closed.
    const traded = sum(own.map(fill => fill.quantity * instrument.multiplier * (lastPrice - fill.price) - fill.fee))
    const received = sum(dividends.filter(paid => paid.instrument === instrument).map(paid => paid.amount))
    // Only openings tell the direction, since the sale that closes a long position would look like
    // a short one.
    const directions = new Set(own.filter(fill => fill.isOpening).map(fill => (fill.quantity > 0 ? 'long' : 'short')))
    return {
      symbol: instrument.symbol,
      name: instrument.name,
      ...(input.market === 'future' && { direction: directions.size > 1 ? 'mixed' : [...directions][0] }),
      trade_count: own.length,
      net_pnl: round(traded + received, 2),
    }
  })
  return rows.sort((a, b) => b.net_pnl - a.net_pnl)
}

export function logLines(books: Books): string[] {
  const { input, closes, fills, dividends } = books
  if (!closes.length) return []
  const calendar = tradingDays()
  const lines = [
    `${closes[0].day} 08:30:00 [INFO] 策略初始化完成，初始资金 ${input.parameters.init_balance.toFixed(2)}`,
    ...dividends.map(
      paid =>
        `${calendar[paid.dayIndex]} 08:45:00 [INFO] ${paid.instrument.name} 现金分红到账 ${paid.amount.toFixed(2)}`,
    ),
    ...fills.map(fill => {
      const order = `${sideLabel(fill)} ${fill.instrument.name} ${Math.abs(fill.quantity)} @ ${fill.price}`
      return `${fillTime(books, fill)} [INFO] ${fill.reason}：${order}`
    }),
    ...closes.slice(1).flatMap(({ day, equity }, before) => {
      // The slice shifts the index, so `before` is the previous day. A fall from 100 to 97 is a
      // loss of 0.03 and gives a warning. The first day is not compared with anything.
      const loss = 1 - equity / closes[before].equity
      return loss > 0.025 ? [`${day} 15:00:00 [WARNING] 单日回撤 ${(loss * 100).toFixed(2)}%`] : []
    }),
  ]
  // The first 19 characters are the date and time. The sort is stable, so lines of the same second
  // stay in the order in which they were added.
  return lines.sort((a, b) => a.slice(0, 19).localeCompare(b.slice(0, 19)))
}

export function accountSummary({ input, closes, fills, dividends }: Books) {
  // Without a closed day there is no last entry, and the fallbacks show the initial balance with
  // nothing held.
  const last = closes[closes.length - 1]
  return {
    final_equity: last?.equity ?? input.parameters.init_balance,
    market_value: last?.marketValue ?? 0,
    margin: last?.margin ?? 0,
    total_fee: round(sum(fills.map(fill => fill.fee)), 2),
    cash_dividends: dividends.map(({ dayIndex, instrument, quantity, perShare, amount }) => ({
      credit_date: tradingDays()[dayIndex],
      symbol: instrument.symbol,
      quantity,
      per_share: perShare,
      amount,
    })),
  }
}
