/** All that has happened in one account. Every reply is read from here, so the replies agree with each other. */
import type { Instrument } from '../../prices/instruments'
import { round, sum } from '../../core/statistics'
import { quoteAt } from './quotes'

export const LogLevels = { info: 1, warn: 2, error: 4, debug: 10 }

interface Position {
  instrument: Instrument
  /** The stock's symbol, or the contract. */
  code: string
  /** Negative for a short one. */
  quantity: number
  price: number
  openedAt: number
}

export interface Order {
  id: string
  at: number
  code: string
  /** Negative for a sale. */
  quantity: number
  isOpening: boolean
  /** 0 for a market order. */
  limit: number
  outcome: 'filled' | 'cancelled' | 'rejected'
}

export interface Fill {
  order: Order
  instrument: Instrument
  price: number
  /** Positive for a sale too. */
  amount: number
  fee: number
  /** What a closing trade closed, and what that earned before fees. */
  closed?: Position & { pnl: number }
}

export interface Settlement {
  day: string
  at: number
  equity: number
  pnl: number
  ret: number
}

interface LogEntry {
  id: number
  at: number
  level: number
  text: string
}

/** Every list is oldest first. */
export class Books {
  readonly positions = new Map<Instrument, Position>()
  readonly orders: Order[] = []
  readonly fills: Fill[] = []
  readonly settlements: Settlement[] = []
  readonly logs: LogEntry[] = []

  constructor(readonly principal: number) {}

  get lastSettlement(): Settlement | undefined {
    return this.settlements.at(-1)
  }

  /** A future is booked as if it were paid in full, which gives the same equity as daily settlement. */
  equityAt(at: number, quotedAt = at): number {
    let cash = this.principal
    const held = new Map<Instrument, number>()
    for (const { order, instrument, amount, fee } of this.fills) {
      if (order.at > at) break
      cash -= Math.sign(order.quantity) * amount + fee
      held.set(instrument, (held.get(instrument) ?? 0) + order.quantity)
    }
    const values = [...held].map(([one, quantity]) => quantity && quantity * one.multiplier * quoteAt(one, quotedAt))
    return round(cash + sum(values), 2)
  }

  /** Opened since the last settlement. A stock cannot be sold then. */
  isToday(position: Position): boolean {
    return position.openedAt > (this.lastSettlement?.at ?? 0)
  }

  log(at: number, level: number, text: string): void {
    this.logs.push({ id: this.logs.length + 1, at, level, text })
  }
}

export const costOf = ({ quantity, price, instrument }: Position) => Math.abs(quantity) * price * instrument.multiplier

export function profitOf({ quantity, price, instrument }: Position, quote: number): number {
  return round(quantity * (quote - price) * instrument.multiplier, 2)
}
