/*
 * Answers the read-only requests about one account. Each resource name is a key of a table and
 * also the end of its URL, so an entry in the table is enough to add a route and its type. A
 * request finds the account, turns it into a reading at the state's current time and hands that to
 * the view. JSON replies pass through readResource, which the test controls call too, while
 * downloads go straight to their view.
 */
import type { Fields } from '../core/body'
import type { Routes } from '../core/routes'
import type { Account } from './account'
import { ACCOUNTS } from './accountRoutes'
import type { SimulationState } from './state'
import { filteredPage, logFile, logs, orders, trades } from './views/activity'
import { funds, minuteCurve, positions } from './views/holdings'
import { calendar, dailyReportFile, dailyReports, performance } from './views/performance'
import { readingOf } from './views/reading'

const Views = {
  funds,
  positions,
  orders,
  trades,
  logs,
  performance,
  'performance/calendar': calendar,
  'curves/minute': minuteCurve,
  'reports/daily': dailyReports,
}

const Files = { 'logs/download': logFile, 'reports/daily/download': dailyReportFile }

export type ResourceName = keyof typeof Views
/**
 * The total is added by the paging, not by the view, hence the extra type for these two.
 */
export type ResourceReply<Name extends ResourceName> = ReturnType<(typeof Views)[Name]> &
  (Name extends 'orders' | 'trades' ? { total: number } : unknown)

export const overrideKey = (id: string, name: ResourceName) => `${id}/${name}`

export function readResource(state: SimulationState, account: Account, name: ResourceName, query: URLSearchParams) {
  // With an override the view is not run at all, so the books are not consulted.
  const reply: Fields =
    state.overrides.get(overrideKey(account.id, name)) ?? Views[name](readingOf(account, state.now(), query))
  return name === 'orders' || name === 'trades' ? filteredPage(reply.items as Fields[], query) : reply
}

export function serveResources(routes: Routes, state: SimulationState): void {
  for (const name of Object.keys(Views) as ResourceName[]) {
    // Passing the user's id makes another user's account answer 404, like one that does not exist.
    routes.add('GET', `${ACCOUNTS}/:id/${name}`, ({ user, params, query }) =>
      readResource(state, state.account(params.id, user.id), name, query),
    )
  }
  for (const [name, file] of Object.entries(Files)) {
    routes.add('GET', `${ACCOUNTS}/:id/${name}`, ({ user, params, query }) =>
      file(readingOf(state.account(params.id, user.id), state.now(), query)),
    )
  }
}
