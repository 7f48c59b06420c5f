import type { LiveRun } from '@/features/conversation/model/liveRun'
import { inTimelineOrder, mergeRunRecords, unionByKey } from '@/features/conversation/model/runMerge'
import { isFinalRun, isTerminalRunStatus, runIdOf, type RunRecord } from '@/services/api/records/runs'
import type { TurnProcessPage, TurnRecord, TurnsPage } from '@/services/api/records/sessions'

export function runsOf(turns: TurnRecord[]): RunRecord[] {
  return turns.flatMap(turn => turn.runs)
}

/** The loaded turns that lead up to the page. None when it does not reach back to them: there might be a hole. */
export function turnsBefore(page: TurnsPage, loaded: TurnRecord[]): TurnRecord[] {
  const start = loaded.findIndex(turn => page.turns.some(({ id }) => id === turn.id))
  return page.has_more === true && start > 0 ? loaded.slice(0, start) : []
}

/** A freshly loaded run, joined with what is known of it already. A stored page may leave out thinking and tools. */
export function resolveRun(incoming: RunRecord, held: RunRecord | undefined, live: LiveRun | undefined): RunRecord {
  if (held && isFinalRun(held) && !isTerminalRunStatus(incoming.status)) return held

  const isFinal = isFinalRun(incoming)
  // A copy from before the end would win with its blocks, and show finished tools as still running.
  const isHeldOutdated = isTerminalRunStatus(incoming.status) && !isTerminalRunStatus(held?.status)
  const keepsHeld = held && !isHeldOutdated && (isFinal || held.process_loaded)
  const stored = keepsHeld ? mergeRunRecords(incoming, held) : incoming
  return isFinal && live?.hasEnded ? mergeRunRecords(stored, live.reduce(held)) : stored
}

export function withProcessPage(run: RunRecord, page: TurnProcessPage): RunRecord {
  const paged: RunRecord = {
    ...run,
    process_loaded: true,
    process_loading: false,
    process_has_more: page.has_more,
    process_cursor: page.next_cursor,
  }
  const segment = page.segments.find(({ run_id }) => run_id === runIdOf(run))
  if (!segment) return paged

  const process = unionByKey(run.process, segment.process)
  return {
    ...paged,
    process,
    process_count: Math.max(run.process_count ?? 0, process.length),
    timeline: inTimelineOrder(unionByKey(segment.timeline, run.timeline)),
  }
}
