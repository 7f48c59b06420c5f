/** What tests can do to the accounts behind the app's back. */
import type { Fields } from '../core/body'
import { DAY_MS } from '../core/time'
import type { ResearchControls } from '../research'
import { Status, type StatusCode } from './account'
import { accountRecord } from './accountRoutes'
import { LogLevels } from './books/books'
import { overrideKey, readResource, type ResourceName, type ResourceReply } from './resources'
import type { SimulationState } from './state'

interface AccountSeed {
  id?: string
  name: string
  /** Without one it is an account from before strategies had versions. */
  versionId?: string
  cash?: number
  /** It was started so many days ago, and has traded since. */
  ageDays?: number
  status?: StatusCode
  /** When it was last changed, or came to the status that it has. */
  changedDaysAgo?: number
}

export function createControls(state: SimulationState, research: ResearchControls) {
  return {
    /** Stops the accounts' clock, so that every poll brings the same. */
    hold: () => void (state.heldAt ??= Date.now()),
    /** Moves the clock on. Prices exist up to today: past it nothing is traded or settled. */
    advance: (ms: number) => void (state.aheadMs += ms),

    /** Returns its id. The quota is not asked. */
    addAccount(userId: number, seed: AccountSeed): string {
      const { id, name, versionId, cash = 1_000_000, ageDays, status = Status.stopped, changedDaysAgo = 0 } = seed
      const version = versionId ? research.strategyVersion(userId, versionId) : undefined
      const account = state.add({ id, userId, name, principal: cash, version })
      if (ageDays) account.setStatus(Status.running, state.now() - ageDays * DAY_MS)
      if (status !== account.status) account.setStatus(status, state.now() - changedDaysAgo * DAY_MS)
      account.updatedAt -= changedDaysAgo * DAY_MS
      return account.id
    },
    accountsOf: (userId: number) => state.accountsOf(userId).map(accountRecord),
    setStatus: (id: string, status: StatusCode) => state.account(id).setStatus(status, state.now()),
    remove: (id: string) => void state.accounts.delete(id),
    setQuota: (userId: number, maxCount: number) => void state.limits.set(userId, maxCount),
    addLog: (id: string, text: string, level = LogLevels.info) =>
      state.account(id).booksAt(state.now()).log(state.now(), level, text),

    /** What the resource's route would answer now. */
    read: <Name extends ResourceName>(id: string, name: Name, query: Record<string, string> = {}) =>
      readResource(state, state.account(id), name, new URLSearchParams(query)) as ResourceReply<Name>,
    /** A fixed reply, until null is given. The `items` of orders and trades are still filtered and paged. */
    override(id: string, name: ResourceName, reply: Fields | null): void {
      if (reply) state.overrides.set(overrideKey(id, name), reply)
      else state.overrides.delete(overrideKey(id, name))
    },
  }
}

export type SimulationControls = ReturnType<typeof createControls>
