import { itemsOf, totalOf } from '../api/records'
import type { AccountScope } from './accountScope'
import { useResource } from './useResource'

/** Asks for one row, to learn how many there are. */
const TOTAL_ONLY = { scope: 'all', skip: 0, count: 1 }

export type AccountFigures = ReturnType<typeof useAccountFigures>

export function useAccountFigures(scope: AccountScope) {
  return {
    funds: useResource(scope, { name: 'funds', read: reply => reply }),
    positions: useResource(scope, { name: 'positions', read: itemsOf }),
    minuteCurve: useResource(scope, { name: 'curves/minute', read: itemsOf }),
    performance: useResource(scope, { name: 'performance', query: { range: 'all' }, read: reply => reply }),
    orderTotal: useResource(scope, { name: 'orders', query: TOTAL_ONLY, read: totalOf }),
    tradeTotal: useResource(scope, { name: 'trades', query: TOTAL_ONLY, read: totalOf }),
  }
}
