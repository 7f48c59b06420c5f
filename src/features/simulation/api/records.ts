/**
 * What the gateway tells of paper-trading accounts. Figures may arrive as numbers, as numeric text or not at all, and
 * under other names in the two markets, so the records of figures stay loose and are read with `toNumberOrNull`.
 */
import { valueText } from '@/features/research/results/format/looseValues'
import { entriesOf, malformed, recordOf } from '@/services/api/listReply'
import {
  isRecord,
  objectOrEmpty,
  plainFieldsOf,
  recordsIn,
  textOf,
  toNumberOrNull,
  type UnknownRecord,
} from '@/utils/values'

export type SimulationMarket = 'stock' | 'future'
export type AccountStatus = 'running' | 'abnormal' | 'stopped'

interface StrategyBinding {
  strategy_id: string
  version_id: string
  version: number | null
}

export interface SimulationAccount {
  simulationAccountId: string
  /** May be empty. */
  accountName: string
  market: SimulationMarket
  status: AccountStatus | null
  strategyName: string
  /** Epoch milliseconds; 0 when unknown. */
  updatedAt: number
  /** Null for an account from before strategies had versions. */
  binding: StrategyBinding | null
  /** The source of the running strategy. This and the initial balance come with the detail only. */
  source: string
  initialBalance: number | null
}

interface SimulationAccountPage {
  items: SimulationAccount[]
  total: number
  totalPages: number | null
}

export interface AccountWriteReply {
  id: string
  /** The account exists, but under another name than the one asked for. */
  rename_failed: boolean
}

export interface SimulationAccountCreateRequest {
  request_id: string
  version_id: string
  name: string
  init_cash: number
}

export interface SimulationAccountUpdate {
  name?: string
  version_id?: string
}

export interface SimulationQuota {
  can_create: boolean
  current_count: number
  max_count: number
  tier_limits: { level: string; max_count: number }[]
}

export type SimulationFunds = UnknownRecord
export type SimulationPosition = UnknownRecord
export type MinuteEquityPoint = UnknownRecord

function statusOf(code: unknown): AccountStatus | null {
  if (code === undefined || code === null) return null
  return code === 1 ? 'running' : code === -1 ? 'abnormal' : 'stopped'
}

function readBinding(binding: unknown): StrategyBinding | null {
  if (!isRecord(binding)) return null
  const { strategy_id, version_id, version } = plainFieldsOf(binding)
  return { strategy_id: valueText(strategy_id), version_id: valueText(version_id), version: toNumberOrNull(version) }
}

export function readAccount(reply: unknown): SimulationAccount {
  const record = recordOf(reply)
  const account = plainFieldsOf(record)
  const strategy = objectOrEmpty(record.strategyInfo)
  const balance = objectOrEmpty(strategy.backtestParams).init_balance
  return {
    simulationAccountId: valueText(account.simulationAccountId),
    accountName: valueText(account.accountName),
    market: account.market === 'future' ? 'future' : 'stock',
    status: statusOf(account.status),
    strategyName: valueText(account.strategyName),
    updatedAt: toNumberOrNull(account.updatedAt) ?? 0,
    binding: readBinding(record.binding),
    source: textOf(strategy.backtestCode) ?? '',
    initialBalance: typeof balance === 'number' && balance > 0 ? balance : null,
  }
}

export function readAccountPage(reply: unknown): SimulationAccountPage {
  const page = recordOf(reply)
  const items = entriesOf(page.items, readAccount)
  if (items.some(account => !account.simulationAccountId)) throw malformed()
  return { items, total: toNumberOrNull(page.total) ?? items.length, totalPages: toNumberOrNull(page.totalPages) }
}

/** Null when the reply is not a quota. */
export function readQuota(value: unknown): SimulationQuota | null {
  const { can_create, current_count, max_count, tier_limits } = objectOrEmpty(value)
  const [count, limit] = [current_count, max_count].map(toNumberOrNull)
  if (typeof can_create !== 'boolean' || !Number.isInteger(count) || !Number.isInteger(limit)) return null
  return {
    can_create,
    current_count: Number(count),
    max_count: Number(limit),
    tier_limits: recordsIn(tier_limits).map(tier => ({
      level: valueText(tier.level),
      max_count: toNumberOrNull(tier.max_count) ?? 0,
    })),
  }
}

/** The records of a resource. A resource that has none may leave the list out. */
export function itemsOf(reply: UnknownRecord): UnknownRecord[] {
  return entriesOf(reply.items ?? [], plainFieldsOf)
}

export function totalOf(reply: UnknownRecord): number {
  return toNumberOrNull(reply.total) ?? 0
}
