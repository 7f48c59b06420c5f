/** The agent runtime's statistics. They are totals of its session: a run's share is the growth since its baseline. */
import type {
  ContextUsage,
  NativeStatsEntry,
  RunCost,
  SessionStats,
  SessionTokens,
  StatsStatus,
} from '@/services/api/records/runs'
import { amountOf, asCount, filledText, isRecord, textOf } from '@/utils/values'
import { assignFields, parseCounts } from './reducer/fields'

const MessageCounts = ['userMessages', 'assistantMessages', 'toolCalls', 'toolResults', 'totalMessages'] as const
const TokenCounts = ['input', 'output', 'cacheRead', 'cacheWrite', 'total'] as const

export interface NativeStatsSummary {
  native_stats: SessionStats | null
  usage_delta: SessionTokens | null
  cost: RunCost
  stats_status: StatsStatus
}

/** All that matters of the entries seen so far, so that a live run need not go through them again. */
export interface StatsProgress {
  hasEntries: boolean
  /** The last entry is a valid final report. */
  isComplete: boolean
  baseline?: SessionStats
  current?: SessionStats
  isCurrentABaseline?: boolean
}

export const NoStatsProgress: Readonly<StatsProgress> = { hasEntries: false, isComplete: false }

function parseContextUsage(value: unknown): ContextUsage | undefined {
  if (!isRecord(value)) return undefined
  const contextWindow = asCount(value.contextWindow)
  const tokens = value.tokens === null ? null : asCount(value.tokens)
  const percent = value.percent === null ? null : amountOf(value.percent)
  if (!contextWindow || tokens === undefined || percent === undefined) return undefined
  return { tokens, contextWindow, percent }
}

/** A clean copy, or nothing when any part is malformed. */
export function parseSessionStats(value: unknown): SessionStats | undefined {
  if (!isRecord(value)) return undefined
  const sessionId = filledText(value.sessionId)
  const messages = parseCounts(value, MessageCounts)
  const tokens = parseCounts(value.tokens, TokenCounts)
  const cost = amountOf(value.cost)
  if (!sessionId || !messages || !tokens || cost === undefined) return undefined

  const contextUsage = parseContextUsage(value.contextUsage)
  if (value.contextUsage !== undefined && !contextUsage) return undefined

  return assignFields<SessionStats>(
    { sessionId, ...messages, tokens, cost },
    { sessionFile: textOf(value.sessionFile), collected_at: textOf(value.collected_at), contextUsage },
  )
}

export function advanceStats(progress: StatsProgress, entry: NativeStatsEntry): StatsProgress {
  const stats = parseSessionStats(entry.stats)
  if (!stats) return { ...progress, hasEntries: true, isComplete: false }

  const isBaseline = entry.phase === 'baseline'
  return {
    hasEntries: true,
    isComplete: entry.phase === 'final',
    baseline: progress.baseline ?? (isBaseline ? stats : undefined),
    current: entry.collected_at ? { ...stats, collected_at: entry.collected_at } : stats,
    isCurrentABaseline: isBaseline,
  }
}

/** Nothing when the runtime changed its session or reset a counter: the difference would mean nothing. */
function growthOf({
  baseline,
  current,
  isCurrentABaseline,
}: StatsProgress): { tokens: SessionTokens; cost: number } | undefined {
  if (!baseline || !current || isCurrentABaseline) return undefined
  const isConsistent =
    current.sessionId === baseline.sessionId &&
    current.cost >= baseline.cost &&
    MessageCounts.every(name => current[name] >= baseline[name]) &&
    TokenCounts.every(name => current.tokens[name] >= baseline.tokens[name])
  if (!isConsistent) return undefined

  const tokens = { ...current.tokens }
  for (const name of TokenCounts) tokens[name] -= baseline.tokens[name]
  return { tokens, cost: current.cost - baseline.cost }
}

function statusOf(progress: StatsProgress, hasGrowth: boolean): StatsStatus {
  if (!progress.hasEntries) return 'legacy'
  if (!progress.current) return 'unavailable'
  return hasGrowth && progress.isComplete ? 'available' : 'partial'
}

export function summarizeStatsProgress(progress: StatsProgress): NativeStatsSummary {
  const growth = growthOf(progress)
  return {
    native_stats: progress.current ?? null,
    usage_delta: growth?.tokens ?? null,
    cost: { turn_usd: growth?.cost ?? null, session_usd: progress.current?.cost ?? null },
    stats_status: statusOf(progress, growth !== undefined),
  }
}

export function summarizeNativeStats(entries: readonly NativeStatsEntry[]): NativeStatsSummary {
  return summarizeStatsProgress(entries.reduce(advanceStats, NoStatsProgress))
}
