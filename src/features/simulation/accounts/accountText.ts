import type { SimulationAccount } from '../api/records'

export function marketName(market: string): string {
  return market === 'future' ? '期货' : '股票'
}

export function accountTitle(account: SimulationAccount): string {
  return account.accountName || account.simulationAccountId
}
