import { dayIndexes, tradingDays } from '../prices/calendar'
import { round } from '../core/statistics'
import { instantOf, marketDay, MINUTE_MS } from '../core/time'
import { tradingRuleOf } from '../research/engine/tradingRules'
import type { StrategyVersion } from '../research/versions'
import { Books, LogLevels } from './books/books'
import { rebalance } from './books/broker'
import { closeOf } from './books/quotes'

export const Status = { running: 1, stopped: 0, abnormal: -1 } as const
export type StatusCode = (typeof Status)[keyof typeof Status]

export interface AccountSetup {
  id: string
  userId: number
  name: string
  principal: number
  /** Absent in an account from before strategies had versions. */
  version?: StrategyVersion
}

/** A stretch of time in which the account ran one version. */
interface Shift {
  version: StrategyVersion
  from: number
  /** Infinity while it lasts. */
  to: number
  /** How far the books have been written; absent before the first reading. */
  bookedTo?: number
  dayCount: number
}

/** After a long time unread, only the last of the heartbeats are written. */
const MAX_HEARTBEATS = 5

/** Nothing runs by itself: starting and stopping note the time, and reading the books writes them up to then. */
export class Account {
  readonly id: string
  readonly userId: number
  readonly shifts: Shift[] = []
  name: string
  version?: StrategyVersion
  status: StatusCode = Status.stopped
  updatedAt = 0
  private readonly books: Books

  constructor({ id, userId, name, principal, version }: AccountSetup) {
    this.id = id
    this.userId = userId
    this.name = name
    this.version = version
    this.books = new Books(principal)
  }

  get market(): string {
    return this.version?.input.market ?? 'stock'
  }

  get principal(): number {
    return this.books.principal
  }

  setStatus(status: StatusCode, at: number): void {
    const shift = this.shifts.at(-1)
    if (shift) shift.to = Math.min(shift.to, at)
    if (status === Status.running && this.version) {
      this.shifts.push({ version: this.version, from: at, to: Infinity, dayCount: 0 })
    }
    this.status = status
  }

  /** The instant whose prices value the account: a stopped one stands still. */
  valuedAt(now: number): number {
    return Math.min(now, this.shifts.at(-1)?.to ?? now)
  }

  booksAt(now: number): Books {
    for (const shift of this.shifts) this.play(shift, Math.min(now, shift.to))
    return this.books
  }

  private play(shift: Shift, until: number): void {
    const { books } = this
    const from = shift.bookedTo ?? shift.from
    if (shift.bookedTo !== undefined && until <= from) return
    const { strategyName, binding, input } = shift.version
    const rule = tradingRuleOf(input)

    if (shift.bookedTo === undefined) {
      books.log(from, LogLevels.info, `策略已启动：${strategyName} v${binding.version}`)
      rebalance(books, rule, from)
    }

    const events: [at: number, act: (at: number) => void][] = []
    for (const dayIndex of dayIndexes(marketDay(from), marketDay(until))) {
      const day = tradingDays()[dayIndex]
      events.push(
        [instantOf(day, '08:55'), at => books.log(at, LogLevels.debug, '盘前准备完成，行情订阅正常')],
        [instantOf(day, '09:31'), at => ++shift.dayCount % rule.interval === 0 && rebalance(books, rule, at)],
        [instantOf(day, '20:35'), at => this.settle(day, at)],
      )
    }
    for (let count = 0; count < MAX_HEARTBEATS; count += 1) {
      const minute = (Math.floor(until / MINUTE_MS) - count) * MINUTE_MS
      events.push([minute, at => books.log(at, LogLevels.info, `运行正常，当前权益 ${books.equityAt(at).toFixed(2)}`)])
    }
    for (const [at, act] of events.sort((a, b) => a[0] - b[0])) if (at > from && at <= until) act(at)
    shift.bookedTo = until
  }

  private settle(day: string, at: number): void {
    const { books } = this
    const before = books.lastSettlement?.equity ?? books.principal
    const equity = books.equityAt(at, closeOf(day))
    books.settlements.push({ day, at, equity, pnl: round(equity - before, 2), ret: equity / before - 1 })
    books.log(at, LogLevels.info, `日终结算完成，结算权益 ${equity.toFixed(2)}`)
  }
}
