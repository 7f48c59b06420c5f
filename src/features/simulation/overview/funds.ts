/*
 * Reads an account's equity and its paid-in capital from the funds record, whose fields may go by
 * several names.
 */
import { toNumberOrNull } from '@/utils/values'
import type { SimulationFunds } from '../api/records'

const PRINCIPAL_KEYS = [
  'deposit',
  'startCapital',
  'start_capital',
  'init_balance',
  'initBalance',
  'initCash',
  'init_cash',
]

export function accountEquity(funds: SimulationFunds): number | null {
  // `totalProfit` is consulted only when `totalValue` is null or undefined; an equity of 0 stands.
  return toNumberOrNull(funds.totalValue ?? funds.totalProfit)
}

/** What was paid in, where the funds tell it. Always above 0. */
export function fundsPrincipal(funds: SimulationFunds): number | null {
  // The order of the keys decides. A `deposit` of 0 is passed over, so a positive `startCapital`
  // can still answer.
  return PRINCIPAL_KEYS.map(key => toNumberOrNull(funds[key]) ?? 0).find(amount => amount > 0) ?? null
}
