/**
 * Which tokens a run shows. The runtime's own statistics win whenever a baseline and a consistent later report
 * exist; the model's reports are the fallback; the closing summary request is counted once, on top of either.
 */
import type {
  NativeStatsEntry,
  RunContext,
  RunEvent,
  RunRecord,
  RunUsage,
  StatsPhase,
} from '@/services/api/records/runs'
import { isRecord, objectOrEmpty, textOf } from '@/utils/values'
import { NoStatsProgress, advanceStats, summarizeStatsProgress, type StatsProgress } from '../sessionStats'
import { NoUsage, accumulateUsage, addSummaryUsage, parseSummaryUsage, usageOfTokens } from '../runUsage'
import { assignFields } from './fields'

export interface UsageTally {
  /** The sum of the model's reports, once there was one. */
  reported?: RunUsage
  /** The size of the last request that was reported in full: that much of the context window is in use. */
  lastRequestTokens?: number
  /** Replaced at every statistics event, because records hold it. */
  statsEntries: NativeStatsEntry[]
  statsProgress: StatsProgress
}

export function createUsageTally(): UsageTally {
  return { statsEntries: [], statsProgress: NoStatsProgress }
}

export function tallyModelUsage(tally: UsageTally, event: RunEvent): void {
  tally.reported = accumulateUsage(objectOrEmpty(event.usage), tally.reported)

  const request = parseSummaryUsage(event.usage)
  const tokens = request ? request.input + request.cacheRead + request.cacheWrite + request.output : 0
  if (tokens > 0) tally.lastRequestTokens = tokens
}

function isStatsPhase(phase: unknown): phase is StatsPhase {
  return phase === 'baseline' || phase === 'update' || phase === 'final'
}

export function tallyStats(tally: UsageTally, event: RunEvent): void {
  if (!isStatsPhase(event.phase)) return
  const entry = assignFields<NativeStatsEntry>(
    { phase: event.phase },
    {
      stats: event.type === 'session_stats' ? event.stats : undefined,
      error: textOf(event.error),
      collected_at: textOf(event.collected_at),
    },
  )
  tally.statsEntries = tally.statsEntries.concat(entry)
  tally.statsProgress = advanceStats(tally.statsProgress, entry)
}

function contextOf({ lastRequestTokens: tokens }: UsageTally, base: RunRecord): RunContext | undefined {
  const stored: RunContext | undefined = isRecord(base.context) ? base.context : undefined
  if (tokens === undefined || stored?.source === 'pi_rpc') return stored

  const limit = stored?.limit
  const percent = typeof limit === 'number' && limit > 0 ? (tokens / limit) * 100 : null
  return { ...stored, tokens, percent, source: 'last_model_usage' }
}

function preferStatistics(fields: Partial<RunRecord>, tally: UsageTally): void {
  const { native_stats, usage_delta, cost, stats_status } = summarizeStatsProgress(tally.statsProgress)
  fields.native_events = tally.statsEntries
  fields.native_stats = native_stats
  fields.stats_status = stats_status
  fields.cost = cost

  if (usage_delta) {
    fields.usage = usageOfTokens(usage_delta, tally.reported?.request_count ?? 0)
    fields.usage_source = 'pi_rpc'
    fields.summary_usage_counted = false
  } else if (!tally.reported) {
    fields.usage = NoUsage
    fields.usage_source = 'unavailable'
  }

  if (native_stats) {
    const fill = native_stats.contextUsage
    fields.context = {
      tokens: fill?.tokens ?? null,
      limit: fill?.contextWindow ?? null,
      percent: fill?.percent ?? null,
      source: 'pi_rpc',
    }
  }
}

/** The usage fields of the run's record; those not named here stay as stored. */
export function usageFieldsOf(tally: UsageTally, base: RunRecord, terminalEvent?: RunEvent): Partial<RunRecord> {
  const summary = parseSummaryUsage(terminalEvent?.summary_usage) ?? parseSummaryUsage(base.summary_usage)
  const fields: Partial<RunRecord> = {
    usage: tally.reported ?? base.usage ?? {},
    reported_usage: tally.reported ?? base.reported_usage,
    usage_source: tally.reported ? 'assistant_usage' : base.usage_source,
    native_stats: base.native_stats,
    context: contextOf(tally, base),
    summary_usage: summary,
    summary_usage_counted: !tally.reported && base.summary_usage_counted === true,
  }
  if (tally.statsEntries.length > 0) preferStatistics(fields, tally)

  if (terminalEvent && summary && !fields.summary_usage_counted) {
    fields.usage = addSummaryUsage({ ...NoUsage, ...fields.usage }, summary)
    fields.usage_source = fields.usage_source === 'pi_rpc' || fields.native_stats ? 'combined' : 'assistant_usage'
    fields.summary_usage_counted = true
  }
  return fields
}
