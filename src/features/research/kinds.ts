/*
 * Holds what differs between factors and strategies, so that other code can work with a kind
 * instead of branching on it. ResearchKinds gives the wording and identifiers, researchApiOf picks
 * the service, and the two ownership checks read whichever id a record carries.
 */
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ResearchAssetKind } from '@/services/api/records/research'

/** The names that differ between factors and strategies. */
export const ResearchKinds = {
  factor: {
    noun: '因子',
    runWord: '分析',
    runTitle: '因子分析',
    icon: 'factors',
    runKind: 'factor_analysis',
    tuningKind: 'factor_tuning',
  },
  strategy: {
    noun: '策略',
    runWord: '回测',
    runTitle: '策略回测',
    icon: 'strategies',
    runKind: 'strategy_backtest',
    tuningKind: 'strategy_tuning',
  },
} as const

/**
 * Taken from the factor service, so the strategy service must fit the same shape for researchApiOf
 * to compile.
 */
export type ResearchApi = typeof GatewayApi.factors

export function researchApiOf(kind: ResearchAssetKind): ResearchApi {
  return kind === 'factor' ? GatewayApi.factors : GatewayApi.strategies
}

interface Owned {
  factor_id?: string
  strategy_id?: string
}

/**
 * factor_id comes first, and an empty one falls through: { factor_id: '', strategy_id: 's1' }
 * belongs to 's1'.
 */
export function isOwnedBy(record: Owned, assetId: string): boolean {
  return (record.factor_id || record.strategy_id) === assetId
}

/** A record that names no owner is not foreign. */
export function isForeignTo(record: Owned, assetId: string): boolean {
  // For asset 'a', a record {} is neither owned nor foreign, so this is not simply the opposite of
  // isOwnedBy.
  return Boolean(record.factor_id || record.strategy_id) && !isOwnedBy(record, assetId)
}
