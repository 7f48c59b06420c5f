import type { Fields } from '../core/body'
import { Refusal } from '../core/routes'
import { Account, type AccountSetup } from './account'

const TierLimits = { free: 1, lite: 3, pro: 5, ultra: 10 }

export class SimulationState {
  readonly accounts = new Map<string, Account>()
  /** By user; those without an entry have the "pro" tier's. */
  readonly limits = new Map<number, number>()
  /** By account id and resource: what a test wants answered in place of the books. */
  readonly overrides = new Map<string, Fields>()
  /** The accounts' clock runs so far ahead of the real one, unless it is held. */
  aheadMs = 0
  heldAt?: number
  private idCount = 0
  private lastChange = 0

  now(): number {
    return (this.heldAt ?? Date.now()) + this.aheadMs
  }

  add(setup: Omit<AccountSetup, 'id'> & { id?: string }): Account {
    const account = new Account({ ...setup, id: setup.id ?? `sim_${20_260_000 + ++this.idCount}` })
    this.accounts.set(account.id, account)
    return this.touch(account)
  }

  /** No two changes have the same time, so the order of the list is certain. */
  touch(account: Account): Account {
    account.updatedAt = this.lastChange = Math.max(this.now(), this.lastChange + 1)
    return account
  }

  account(id: string, userId?: number): Account {
    const account = this.accounts.get(id)
    if (!account || account.userId !== (userId ?? account.userId)) throw new Refusal(404, 'not_found', '仿真盘不存在')
    return account
  }

  /** The latest changed first. */
  accountsOf(userId: number): Account[] {
    return [...this.accounts.values()].filter(one => one.userId === userId).sort((a, b) => b.updatedAt - a.updatedAt)
  }

  quotaOf(userId: number) {
    const [current_count, max_count] = [this.accountsOf(userId).length, this.limits.get(userId) ?? TierLimits.pro]
    const tier_limits = Object.entries(TierLimits).map(([level, max_count]) => ({ level, max_count }))
    return { can_create: current_count < max_count, current_count, max_count, tier_limits }
  }
}
