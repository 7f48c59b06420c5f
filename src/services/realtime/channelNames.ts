/*
 * Splits a channel name into its family and id, and ties the research families to their kinds.
 */
import type { ResearchKind } from './research/researchMerge'

const RealtimeChannelPattern =
  /^(session|run|factor-analysis|strategy-backtest|factor-tuning|strategy-tuning):([A-Za-z0-9._-]{1,160})$/

export const ResearchChannelKinds = {
  'factor-analysis': 'factor_analysis',
  'strategy-backtest': 'strategy_backtest',
  'factor-tuning': 'factor_tuning',
  'strategy-tuning': 'strategy_tuning',
} as const satisfies Record<string, ResearchKind>

export type ResearchChannelFamily = keyof typeof ResearchChannelKinds
type ChannelFamily = 'session' | 'run' | ResearchChannelFamily

/**
 * Gives null for a name that does not match. The cast holds only while the pattern and
 * `ChannelFamily` list the same families.
 */
export function parseChannelName(channel: string): { family: ChannelFamily; id: string } | null {
  const match = RealtimeChannelPattern.exec(channel)
  return match && { family: match[1] as ChannelFamily, id: match[2] }
}
