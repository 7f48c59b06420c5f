/*
 * Folds the runs of one turn into a single record that reads like its newest run but carries the
 * figures of them all. mergeTurnRuns first lets countedRuns drop repeats and runs that another one
 * contains, since their figures would be added twice, and relies on its order to take the plain
 * fields from the last run. Sums are all or nothing: one unknown figure leaves that total
 * undefined. The joined timelines then tell usedWebSearch and usedWebFetch whether a tool was
 * called.
 */
import { runIdOf, type RunRecord, type RunUsage } from '@/services/api/records/runs'
import { uniqueBy } from '@/utils/lists'
import { isCount, recordsIn } from '@/utils/values'

/** The latest run of a turn, with the figures of all its runs. */
export interface MergedTurnRun extends Omit<RunRecord, 'usage' | 'timeline'> {
  id: string
  included_run_ids: string[]
  usage: { [Counter in keyof RunUsage]?: number }
  timeline: { kind: string; name?: string }[]
}

const Counters = [
  'input_tokens',
  'uncached_input_tokens',
  'cache_read_tokens',
  'cache_write_tokens',
  'output_tokens',
  'total_tokens',
  'request_count',
] as const

/** Missing when one of the counts is: a part of the sum would pass for the whole. */
export function sumCounts(counts: readonly unknown[]): number | undefined {
  // The empty list needs its own test, because every() holds for it and the sum would be a known
  // 0. So [3, 4] gives 7, while [3, undefined] and [] give undefined.
  if (counts.length === 0 || !counts.every(isCount)) return undefined
  const sum = counts.reduce((total, count) => total + count, 0)
  return isCount(sum) ? sum : undefined
}

function listedIds({ included_run_ids: ids }: RunRecord): string[] {
  return Array.isArray(ids) ? ids.filter(id => typeof id === 'string') : []
}

/** Each run once, oldest first, and without those whose figures another run contains. */
function countedRuns(runs: readonly RunRecord[]): RunRecord[] {
  const eachOnce = uniqueBy(runs, runIdOf)
  // A missing or unreadable date becomes 0 and sorts as the oldest; NaN would break the
  // comparison.
  const createdAt = (run: RunRecord) => Date.parse(run.created_at ?? '') || 0
  return eachOnce
    .filter(run => !eachOnce.some(other => other !== run && listedIds(other).includes(runIdOf(run))))
    .sort((a, b) => createdAt(a) - createdAt(b) || (runIdOf(a) < runIdOf(b) ? -1 : 1))
}

function totalDuration(runs: readonly RunRecord[]): number | undefined {
  // NaN marks a missing duration and fails the check below, so one unknown run makes the whole
  // duration unknown.
  const durations = runs.map(run => run.duration_ms ?? NaN)
  const isKnown = runs.length > 0 && durations.every(ms => Number.isFinite(ms) && ms >= 0)
  return isKnown ? durations.reduce((sum, ms) => sum + ms) : undefined
}

function usageSourceOf(runs: readonly RunRecord[]): RunRecord['usage_source'] {
  if (!runs.some(run => run.summary_usage)) return runs[runs.length - 1]?.usage_source
  const hasRuntimeFigures = runs.some(
    run => run.usage_source === 'pi_rpc' || run.usage_source === 'combined' || run.native_stats,
  )
  return hasRuntimeFigures ? 'combined' : 'assistant_usage'
}

export function mergeTurnRuns(turnRuns: readonly RunRecord[]): MergedTurnRun {
  const runs = countedRuns(turnRuns)
  // With no runs this is an empty record, and the merge still returns an object whose sums are
  // undefined.
  const latest: RunRecord = runs[runs.length - 1] ?? {}
  const id = String(latest.root_turn_id || runIdOf(latest))
  // A run that lists ids contributes those in place of its own, which then appears only if it is
  // listed too.
  const ids = runs.flatMap(run => (listedIds(run).length > 0 ? listedIds(run) : runIdOf(run)))
  return {
    ...latest,
    id,
    root_turn_id: id,
    included_run_ids: [...new Set(ids)].filter(Boolean),
    status: latest.logical_status || latest.status,
    usage: Object.fromEntries(Counters.map(counter => [counter, sumCounts(runs.map(run => run.usage?.[counter]))])),
    usage_source: usageSourceOf(runs),
    duration_ms: totalDuration(runs),
    active_segment_created_at: latest.active_segment_created_at || latest.created_at,
    inherited_partial: runs.length > 0 && runs.every(run => run.inherited_partial === true),
    timeline: runs.flatMap(run => recordsIn(run.timeline).map(({ kind, name }) => ({ kind, name }))),
  }
}

function usedTool(run: MergedTurnRun | undefined, name: string): boolean {
  return run?.timeline.some(block => block.kind === 'tool' && block.name === name) ?? false
}

export const usedWebSearch = (run?: MergedTurnRun) => usedTool(run, 'mirt_web_search')
export const usedWebFetch = (run?: MergedTurnRun) => usedTool(run, 'mirt_web_fetch')
