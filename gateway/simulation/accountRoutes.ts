/*
 * Serves a user's simulation accounts: listing, reading, creating, renaming, changing the strategy
 * version, starting, stopping and deleting. Routes for a single account look it up by both its id
 * and the caller's id. Those that change an account and keep it end in `written`, which touches it
 * in the state before building the reply.
 */
import { fieldsOf, invalid, textField, type Fields } from '../core/body'
import { Ledger } from '../core/ledger'
import { Refusal, type Call, type Routes } from '../core/routes'
import type { ResearchControls } from '../research'
import { Status, type Account } from './account'
import type { SimulationState } from './state'
import { numberedPage } from './views/reading'

export const ACCOUNTS = 'simulation-accounts'

const MAX_NAME_LENGTH = 120
/**
 * Each key becomes the end of a POST path, so adding one adds a route. Start and restart act
 * alike: setStatus ends the current shift and opens a new one.
 */
const ControlOutcomes = { start: Status.running, restart: Status.running, stop: Status.stopped }

export function accountRecord({ id, name, market, status, updatedAt, version }: Account) {
  const strategyName = version?.strategyName ?? '旧版策略'
  return {
    simulationAccountId: id,
    accountName: name,
    market,
    status,
    strategyName,
    updatedAt,
    binding: version?.binding,
  }
}

function nameIn(fields: Fields): string {
  const name = textField(fields, 'name').trim()
  // Measured after trimming and in code points, so an emoji stored as a surrogate pair counts once
  // and not twice.
  if (!name || [...name].length > MAX_NAME_LENGTH) throw invalid('name')
  return name
}

function cashIn({ init_cash: cash }: Fields): number {
  // At most two decimals: 100.5 passes and 100.505 does not. NaN is refused too, as it never
  // equals itself.
  if (typeof cash !== 'number' || cash < 0.01 || Number(cash.toFixed(2)) !== cash) throw invalid('init_cash')
  return cash
}

export function serveAccounts(routes: Routes, state: SimulationState, research: ResearchControls): void {
  const ownAccount = ({ user, params }: Call) => state.account(params.id, user.id)
  const written = (account: Account) => ({ id: account.id, ...accountRecord(state.touch(account)) })

  function versionIn({ user, body }: Call, markets: string[]) {
    const version = research.strategyVersion(user.id, textField(fieldsOf(body), 'version_id'))
    // A new account may take either market, but an existing one passes only its own, so changing
    // the version cannot change the market.
    if (markets.includes(version.input.market)) return version
    throw new Refusal(422, 'simulation_market_mismatch', '该策略版本的市场不适用于此仿真盘')
  }

  function requireBinding({ version }: Account): void {
    if (!version) throw new Refusal(422, 'simulation_account_unbound', '旧版账户不支持此操作')
  }

  routes.add('GET', ACCOUNTS, ({ user, query }) => numberedPage(state.accountsOf(user.id).map(accountRecord), query))
  routes.add('GET', `${ACCOUNTS}/quota`, ({ user }) => state.quotaOf(user.id))

  routes.add('GET', `${ACCOUNTS}/:id`, call => {
    const account = ownAccount(call)
    const { version, principal } = account
    // An account without a version gets an undefined strategyInfo.
    const strategyInfo = version && { backtestCode: version.input.code, backtestParams: { init_balance: principal } }
    return { ...accountRecord(account), strategyInfo }
  })

  new Ledger(routes).addOnce(ACCOUNTS, call => {
    const fields = fieldsOf(call.body)
    // The fields are checked before the quota, so a bad body is reported as such even when no
    // account can be added.
    const setup = { name: nameIn(fields), principal: cashIn(fields), version: versionIn(call, ['stock', 'future']) }
    const quota = state.quotaOf(call.user.id)
    if (!quota.can_create) throw new Refusal(409, 'SIMULATION_ACCOUNT_QUOTA_EXCEEDED', '仿真盘数量已达上限', { quota })
    return written(state.add({ ...setup, userId: call.user.id }))
  })

  routes.add('PATCH', `${ACCOUNTS}/:id`, call => {
    const [account, fields] = [ownAccount(call), fieldsOf(call.body)]
    if (!('name' in fields || 'version_id' in fields)) throw invalid('body')
    // The name is checked here but assigned last, so a refused version leaves the old name in
    // place.
    const name = 'name' in fields ? nameIn(fields) : account.name
    if ('version_id' in fields) {
      requireBinding(account)
      account.version = versionIn(call, [account.market])
      // Ends the shift that ran the old version. That shift keeps its own reference to it, so the
      // books for that time are still written with the old strategy. The new version runs only
      // after another start.
      account.setStatus(Status.stopped, state.now())
    }
    account.name = name
    return written(account)
  })

  for (const [action, status] of Object.entries(ControlOutcomes)) {
    routes.add('POST', `${ACCOUNTS}/:id/${action}`, call => {
      const account = ownAccount(call)
      account.setStatus(status, state.now())
      return written(account)
    })
  }

  routes.add('DELETE', `${ACCOUNTS}/:id`, call => {
    const account = ownAccount(call)
    requireBinding(account)
    state.accounts.delete(account.id)
    return { id: account.id }
  })
}
