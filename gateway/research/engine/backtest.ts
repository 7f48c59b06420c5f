/** Trades a strategy's rule through its period and keeps the books, from which all its results are read. */
import { dayIndexes, tradingDays } from '../../prices/calendar'
import { barAt, closesOf, dividendAt, roundToTick } from '../../prices/history'
import type { Instrument } from '../../prices/instruments'
import { memoized } from './memo'
import { round, sum } from '../../core/statistics'
import { tradingRuleOf, type BacktestInput, type Direction } from './tradingRules'

const BOARD_LOT = 100
const MIN_COMMISSION = 5
/**
 * Charged on the sale of stocks only, on top of the commission.
 */
const STAMP_DUTY = 0.0005
/** The exchange's rates, which the parameters of a futures backtest multiply. */
const FUTURES_FEE = 0.0001
const FUTURES_MARGIN = 0.1
/** The share of a futures account that is put up as margin. */
const MARGIN_USE = 0.15

export interface Fill {
  dayIndex: number
  instrument: Instrument
  /** Negative for a sale. */
  quantity: number
  isOpening: boolean
  price: number
  fee: number
  reason: string
}

interface Dividend {
  dayIndex: number
  instrument: Instrument
  quantity: number
  perShare: number
  amount: number
}

export interface DayClose {
  dayIndex: number
  day: string
  equity: number
  /** What the positions are worth, long or short. */
  marketValue: number
  margin: number
}

export interface Books {
  input: BacktestInput
  closes: DayClose[]
  fills: Fill[]
  dividends: Dividend[]
}

/** A future is booked as if it were paid in full, which gives the same equity as daily settlement. */
class Account {
  /**
   * Quantities are signed, negative for a short position. No entry is ever 0: `open` stops before
   * booking nothing, and `close` deletes the entry.
   */
  readonly positions = new Map<Instrument, number>()
  readonly fills: Fill[] = []
  readonly dividends: Dividend[] = []
  private cash: number

  constructor(private readonly input: BacktestInput) {
    this.cash = input.parameters.init_balance
  }

  open(instrument: Instrument, direction: Direction, budget: number, dayIndex: number, reason: string): void {
    const value = this.priceOf(instrument, direction, dayIndex) * instrument.multiplier
    // Keeps enough cash for the fee, whether the minimum or the rate applies. With a budget of
    // 33,333, a rate of 0.0003 and a value of 12.5, about 2,665 units are affordable, which the
    // lots cut to 2,600.
    const affordable = Math.min(budget, this.cash - MIN_COMMISSION) / (1 + this.input.parameters.commission_rate)
    // Futures are sized by margin, so the contracts may be worth more than the budget. A budget of
    // 1,000,000 puts up 150,000; at a value of 280,000 and a margin of 10% a contract takes
    // 28,000, which makes 5.
    const quantity = this.isFutures
      ? Math.floor((budget * MARGIN_USE) / (value * this.marginRate))
      : Math.floor(affordable / value / BOARD_LOT) * BOARD_LOT
    if (quantity <= 0) return
    // The fill has to be booked before the position is set, because `fill` calls a trade an
    // opening when the instrument is not yet held. `close` deletes the position after its fill for
    // the same reason.
    this.fill(instrument, quantity * direction, dayIndex, reason)
    this.positions.set(instrument, quantity * direction)
  }

  close(instrument: Instrument, dayIndex: number, reason: string): void {
    this.fill(instrument, -(this.positions.get(instrument) ?? 0), dayIndex, reason)
    this.positions.delete(instrument)
  }

  creditDividends(dayIndex: number): void {
    for (const [instrument, quantity] of this.positions) {
      const perShare = dividendAt(instrument, dayIndex)
      if (perShare === 0) continue
      const amount = round(perShare * quantity, 2)
      this.cash += amount
      this.dividends.push({ dayIndex, instrument, quantity, perShare, amount })
    }
  }

  closeDay(dayIndex: number, day: string): DayClose {
    // Signed values go into the equity, absolute ones into the market value. A long position of
    // 100 and a short one of 40 add 60 to the cash but show a market value of 140.
    const values = [...this.positions].map(([held, quantity]) => quantity * held.multiplier * closesOf(held)[dayIndex])
    const marketValue = round(sum(values.map(Math.abs)), 2)
    const margin = this.isFutures ? round(marketValue * this.marginRate, 2) : 0
    return { dayIndex, day, equity: round(this.cash + sum(values), 2), marketValue, margin }
  }

  private get isFutures(): boolean {
    return this.input.market === 'future'
  }

  private get marginRate(): number {
    return FUTURES_MARGIN * (this.input.parameters.margin_rate ?? 1)
  }

  /** Slippage counts ticks for futures and percent otherwise. On minute bars the order fills a little later. */
  private priceOf(instrument: Instrument, direction: number, dayIndex: number): number {
    const { frequency, slippage } = this.input.parameters
    const { open, close } = barAt(instrument, dayIndex)
    // On minute bars the quote moves a tenth of the way from open to close: 10.1 for an open of 10
    // and a close of 11. Slippage then works against the order, raising a purchase and lowering a
    // sale.
    const quote = frequency === '1M' ? open + 0.1 * (close - open) : open
    return roundToTick(quote + direction * slippage * (this.isFutures ? instrument.tick : quote / 100), instrument)
  }

  private feeOf(amount: number): number {
    const commission = Math.abs(amount) * this.input.parameters.commission_rate
    if (this.isFutures) return commission * FUTURES_FEE
    const duty = this.input.market === 'stock' && amount < 0 ? -amount * STAMP_DUTY : 0
    // The minimum applies only if there is a commission at all, so a rate of 0 costs nothing here.
    // A stock sale of 10,000 at 0.0003 pays 5 instead of 3, plus 5 of duty.
    return (commission > 0 ? Math.max(MIN_COMMISSION, commission) : 0) + duty
  }

  private fill(instrument: Instrument, quantity: number, dayIndex: number, reason: string): void {
    const price = this.priceOf(instrument, Math.sign(quantity), dayIndex)
    const amount = quantity * price * instrument.multiplier
    const fee = round(this.feeOf(amount), 2)
    // The amount is signed: a sale adds to the cash, while the fee is taken off either way.
    this.cash -= amount + fee
    this.fills.push({ dayIndex, instrument, quantity, isOpening: !this.positions.has(instrument), price, fee, reason })
  }
}

export const backtest = memoized((input: BacktestInput): Books => {
  const rule = tradingRuleOf(input)
  const account = new Account(input)
  const calendar = tradingDays()
  let equity = input.parameters.init_balance

  function rebalance(dayIndex: number): void {
    // The rule sees the previous day, and the orders fill from today's open, so no decision uses a
    // price that comes after it. The very first day of the calendar has no day before and uses
    // itself.
    const targets = rule.targets(Math.max(0, dayIndex - 1), new Set(account.positions.keys()))
    // Closing goes first, so that its proceeds can pay for what is opened. The loop runs over a
    // copy, since `close` deletes from the map. A position whose target has the same direction is
    // left as it is, without resizing.
    for (const [instrument, quantity] of [...account.positions]) {
      if (targets.get(instrument) !== Math.sign(quantity)) account.close(instrument, dayIndex, rule.reasons.leave)
    }
    for (const [instrument, direction] of targets) {
      if (account.positions.has(instrument)) continue
      // The budget rests on the equity of the previous close and is the same for all positions
      // opened on this day.
      account.open(instrument, direction, equity / rule.slots, dayIndex, rule.reasons.enter)
    }
  }

  // The order within a day matters: dividends go to the positions held overnight, then come the
  // trades, then the close that values them. The first day always trades; an interval of 20 trades
  // again on days 20 and 40, counted from 0.
  const closes = dayIndexes(input.parameters.period_start, input.parameters.period_end).map((dayIndex, elapsed) => {
    account.creditDividends(dayIndex)
    if (elapsed % rule.interval === 0) rebalance(dayIndex)
    const close = account.closeDay(dayIndex, calendar[dayIndex])
    equity = close.equity
    return close
  })
  return { input, closes, fills: account.fills, dividends: account.dividends }
})

/** The books as they stood after so many trading days. */
export function booksAfter(books: Books, dayCount: number): Books {
  const closes = books.closes.slice(0, dayCount)
  // With no days left the limit is -1, below any day index, so no fill or dividend remains.
  const isBooked = ({ dayIndex }: { dayIndex: number }) => dayIndex <= (closes[closes.length - 1]?.dayIndex ?? -1)
  return { ...books, closes, fills: books.fills.filter(isBooked), dividends: books.dividends.filter(isBooked) }
}
