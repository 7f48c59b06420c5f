import type { ResearchAssetKind } from '@/services/api/records/research'
import type { ResearchChannelFamily } from '@/services/realtime/channelNames'
import type { ResearchKind } from '@/services/realtime/research/researchMerge'
import { hasOwn } from '@/utils/values'

export type ResearchChannel = `${ResearchChannelFamily}:${string}`

const ResearchChannelPrefixes: Readonly<Record<ResearchKind, ResearchChannelFamily>> = {
  factor_analysis: 'factor-analysis',
  strategy_backtest: 'strategy-backtest',
  factor_tuning: 'factor-tuning',
  strategy_tuning: 'strategy-tuning',
}

/** The name under which `researchViews` holds the view of an analysis, a backtest or a tuning. */
export function researchChannel(kind: ResearchKind, id: string): ResearchChannel {
  return `${ResearchChannelPrefixes[kind]}:${id}`
}

export function isResearchRunKind(kind: string): kind is ResearchKind {
  return hasOwn(ResearchChannelPrefixes, kind)
}

export function isTuningKind(kind: string): boolean {
  return kind.endsWith('_tuning')
}

/** Whether a draft, run, tuning or version belongs to a factor or to a strategy. */
export function ownerKindOf(kind: string): ResearchAssetKind {
  return kind.startsWith('factor') ? 'factor' : 'strategy'
}

/** The field of a gateway record that names the factor or strategy it belongs to. */
export function ownerFieldOf(kind: string): 'factor_id' | 'strategy_id' {
  return `${ownerKindOf(kind)}_id`
}
