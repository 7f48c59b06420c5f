/** Brings an account's positions to what its strategy wants to hold. */
import { roundToTick } from '../../prices/history'
import { dominantContract } from '../../prices/instrumentRoutes'
import type { Instrument } from '../../prices/instruments'
import { seedOf, uniform } from '../../prices/random'
import { round, sum } from '../../core/statistics'
import { marketDay } from '../../core/time'
import type { TradingRule } from '../../research/engine/tradingRules'
import { costOf, LogLevels, profitOf, type Books, type Order } from './books'
import { dayIndexAt, quoteAt } from './quotes'

/**
 * Sizing in affordableQuantity and the margin shown by the holdings view both use this rate, so a
 * change moves them together.
 */
export const MARGIN_RATE = 0.1
export const REJECT_REASON = '委托价格不符合最小变动价位'

/** The shares of the account that a futures strategy puts up as margin, and that a stock strategy invests. */
const MARGIN_USE = 0.15
/**
 * Fees are not part of the sizing formula; the 3% left over is what pays them.
 */
const CASH_USE = 0.97
const BOARD_LOT = 100
const FUTURES_FEE = 0.0001
const COMMISSION = 0.0003
const MIN_COMMISSION = 5
const STAMP_DUTY = 0.0005
/** How often a limit order comes first and fails, before the market order that is filled. */
const REJECTED_SHARE = 0.04
const CANCELLED_SHARE = 0.1

/**
 * The quantity is signed: above zero buys, below zero sells. Fees, limit prices and log texts all
 * rely on the sign.
 */
type Request = Pick<Order, 'at' | 'code' | 'quantity' | 'isOpening'>

const isFuture = (instrument: Instrument) => instrument.market === 'future'
const codeOf = (one: Instrument, at: number) => (isFuture(one) ? dominantContract(one, marketDay(at)) : one.symbol)

/**
 * The minimum applies to the commission alone, and stamp duty is added on sales only. A stock sale
 * of 10,000 costs max(5, 3) + 5 = 10.
 */
function feeOf(instrument: Instrument, amount: number, isSale: boolean): number {
  if (isFuture(instrument)) return round(amount * FUTURES_FEE, 2)
  return round(Math.max(MIN_COMMISSION, amount * COMMISSION) + (isSale ? amount * STAMP_DUTY : 0), 2)
}

/**
 * Ids follow from the length of the list, so orders may only be appended; removing one would give
 * a later order an id already used. A limit of 0 marks a market order.
 */
function addOrder(books: Books, request: Request, outcome: Order['outcome'], limit = 0): Order {
  const order = { ...request, id: String(100_001 + books.orders.length), outcome, limit }
  books.orders.push(order)
  return order
}

/**
 * One draw decides: below 0.04 the attempt is rejected, from there to below 0.14 it is cancelled,
 * otherwise nothing is added. The draw depends on the code and the number of orders so far, so an
 * extra order shifts the later outcomes.
 */
function addFailedAttempt(books: Books, instrument: Instrument, request: Request, price: number): void {
  const { at, code, quantity } = request
  const luck = uniform(seedOf(code), books.orders.length)
  if (luck < REJECTED_SHARE) {
    // Half a tick off the grid, which is what the reason complains of: with a tick of 1, a price
    // of 3000 becomes 3000.5.
    addOrder(books, request, 'rejected', round(price + instrument.tick / 2, 3))
    books.log(at, LogLevels.error, `下单失败：${code}\n原因：${REJECT_REASON}\n已改用市价单重新报单`)
  } else if (luck < REJECTED_SHARE + CANCELLED_SHARE) {
    // Three ticks on the side where the market is not: a buy at 3000 with a tick of 1 waits at
    // 2997, a sale at 3003.
    addOrder(books, request, 'cancelled', roundToTick(price - 3 * Math.sign(quantity) * instrument.tick, instrument))
    books.log(at, LogLevels.warn, `${code} 限价单未成交，已撤单并改用市价单`)
  }
}

/**
 * A held instrument is closed as a whole and any other is opened; the quantity is not compared
 * with the position, so a closing request must carry its exact opposite.
 */
function trade(books: Books, instrument: Instrument, request: Request, reason: string): void {
  const { at, code, quantity } = request
  const price = quoteAt(instrument, at)
  addFailedAttempt(books, instrument, request, price)

  const amount = round(Math.abs(quantity) * price * instrument.multiplier, 2)
  const position = books.positions.get(instrument)
  // The closed position is copied with its profit before it leaves the map below. It stays
  // undefined for an opening, which is how the trades view tells the two apart.
  books.fills.push({
    order: addOrder(books, request, 'filled'),
    instrument,
    price,
    amount,
    fee: feeOf(instrument, amount, quantity < 0),
    closed: position && { ...position, pnl: profitOf(position, price) },
  })
  if (position) books.positions.delete(instrument)
  else books.positions.set(instrument, { instrument, code, quantity, price, openedAt: at })

  const size = `${Math.abs(quantity)} ${isFuture(instrument) ? '手' : '股'}`
  books.log(at, LogLevels.info, `${reason}：${quantity > 0 ? '买入' : '卖出'} ${code} ${size}，成交价 ${price}`)
}

/**
 * Futures are sized by margin: with equity of 1,000,000, one slot, a price of 3000 and a
 * multiplier of 10, it is 150,000 / 3,000 = 50 lots. Stocks are sized by value and rounded down to
 * whole board lots.
 */
function affordableQuantity(books: Books, instrument: Instrument, slots: number, at: number): number {
  const equity = books.equityAt(at)
  const unitValue = quoteAt(instrument, at) * instrument.multiplier
  if (isFuture(instrument)) return Math.floor(((equity / slots) * MARGIN_USE) / (unitValue * MARGIN_RATE))
  const held = [...books.positions.values()].map(one => costOf(one) + profitOf(one, quoteAt(one.instrument, at)))
  // A slot's share, but no more than the cash not tied up in positions. For 1,000,000 in four
  // slots, all free, that is 242,500: at 13 a share with a multiplier of 1, 18,600 shares.
  const budget = Math.min(equity / slots, equity - sum(held)) * CASH_USE
  return Math.floor(budget / unitValue / BOARD_LOT) * BOARD_LOT
}

/**
 * Positions are closed before any are opened, so that the cash is free for the new ones. The rule
 * is asked about the trading day before the current one, whose bar is still in progress.
 */
export function rebalance(books: Books, rule: TradingRule, at: number): void {
  const targets = rule.targets(dayIndexAt(at) - 1, new Set(books.positions.keys()))

  // Iterates over a copy, because trade deletes from the map.
  for (const position of [...books.positions.values()]) {
    const { instrument, code, quantity } = position
    // A target in the opposite direction counts as unwanted, as does a missing one.
    const isWanted = targets.get(instrument) === Math.sign(quantity)
    if (isWanted && code === codeOf(instrument, at)) continue
    // Stocks bought today stay until a later day; the opening loop then skips them as held.
    if (!isFuture(instrument) && books.isToday(position)) continue
    const reason = isWanted ? '移仓换月' : rule.reasons.leave
    // Closes under the code it was opened with. On a rollover the instrument is still a target, so
    // the loop below reopens it under the new code.
    trade(books, instrument, { at, code, quantity: -quantity, isOpening: false }, reason)
  }

  for (const [instrument, direction] of targets) {
    if (books.positions.has(instrument)) continue
    const code = codeOf(instrument, at)
    // Asked anew for each target, since every purchase before it has used up cash.
    const quantity = affordableQuantity(books, instrument, rule.slots, at)
    if (quantity <= 0) books.log(at, LogLevels.warn, `可用资金不足，未能开仓 ${code}`)
    else trade(books, instrument, { at, code, quantity: quantity * direction, isOpening: true }, rule.reasons.enter)
  }
}
