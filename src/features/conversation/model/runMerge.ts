/** Joins the two records of a run, the stored and the live one, without losing or doubling blocks. */
import {
  isFinalRun,
  isTerminalRunStatus,
  runIdOf,
  type RunEvent,
  type RunRecord,
  type TimelineBlock,
} from '@/services/api/records/runs'
import { ownValue, recordsIn, type UnknownRecord } from '@/utils/values'
import type { LiveRun } from './liveRun'
import { assignFields } from './reducer/fields'
import { pickNewerStage, reduceRunEvents } from './runReducer'

/** What is held of a live run. A plain list is folded from its first event at every use, a `LiveRun` is not. */
export type LiveEvents = LiveRun | readonly RunEvent[]

function keyOf(item: UnknownRecord, position: number): string {
  if (item.id) return String(item.id)
  return `${item.kind ?? item.type ?? item.code}:${item.seq ?? position}`
}

/** The first list's items, then the second's; an item of the second takes the place of one with the same key. */
export function unionByKey<Item extends object>(first?: readonly Item[], second?: readonly Item[]): Item[] {
  const items = new Map<string, Item>()
  for (const list of [first, second]) {
    recordsIn(list).forEach((item, position) => items.set(keyOf(item as UnknownRecord, position), item))
  }
  return [...items.values()]
}

function compareBlocks(a: TimelineBlock, b: TimelineBlock): number {
  const bySeq = (Number(a.seq) || 0) - (Number(b.seq) || 0)
  if (bySeq !== 0 || a.id === b.id) return bySeq
  return String(a.id) < String(b.id) ? -1 : 1
}

export function inTimelineOrder(blocks: readonly TimelineBlock[]): TimelineBlock[] {
  return [...blocks].sort(compareBlocks)
}

/** Of the other run's text only that of earlier messages stays: the answer itself is shown once, as stored. */
function blocksBesideFinalAnswer(finalRun: RunRecord, other: RunRecord): TimelineBlock[] {
  const storedTexts = recordsIn(finalRun.timeline).filter(block => block.kind === 'text')
  const storedTextIds = new Set(storedTexts.map(block => block.id))

  return recordsIn(other.timeline).filter(block => {
    if (block.kind !== 'text') return true
    if (!finalRun.final_message_id || !block.message_id) return false
    const isAnswer = block.message_id === finalRun.final_message_id || block.message_id === other.final_message_id
    return !isAnswer && !storedTextIds.has(block.id)
  })
}

/** The authoritative run (stored, or freshly loaded) wins field by field; for a common block the other run wins. */
export function mergeRunRecords(authoritative: RunRecord, other: RunRecord): RunRecord {
  const isFinal = isFinalRun(authoritative)
  const otherBlocks = isFinal ? blocksBesideFinalAnswer(authoritative, other) : other.timeline
  const merged: RunRecord = {
    ...other,
    ...authoritative,
    timeline: inTimelineOrder(unionByKey(authoritative.timeline, otherBlocks)),
    warnings: unionByKey(authoritative.warnings, other.warnings),
    process: unionByKey(authoritative.process, other.process),
    process_count: Math.max(authoritative.process_count ?? 0, other.process_count ?? 0),
  }

  if (other.process_loaded === true && authoritative.process_loaded !== true) {
    assignFields(merged, {
      process_loaded: true,
      process_loading: false,
      process_has_more: other.process_has_more,
      process_cursor: other.process_cursor,
    })
  }
  if (isFinal) {
    assignFields(merged, {
      final_message_id: authoritative.final_message_id,
      final_summary: authoritative.final_summary,
    })
  }
  return merged
}

function isLiveRun(live: LiveEvents): live is LiveRun {
  return !Array.isArray(live)
}

/**
 * The stored run has ended, but the live events stop short of its end: the user was elsewhere when it came.
 * Folding them would show the run and its tools as still running, so they are to be dropped.
 */
function areLiveEventsOutdated(stored: RunRecord, live: LiveEvents): boolean {
  if (!isTerminalRunStatus(stored.status)) return false
  return isLiveRun(live) ? !live.hasEnded : !live.some(event => isTerminalRunStatus(event.type))
}

function withActiveRun(run: RunRecord, activeRun: RunRecord | null | undefined): RunRecord {
  if (!activeRun || runIdOf(activeRun) !== runIdOf(run) || isTerminalRunStatus(run.status)) return run
  return assignFields({ ...run, ...activeRun }, { stage: pickNewerStage(run.stage, activeRun.stage) })
}

function withLiveEvents(stored: RunRecord, base: RunRecord, live: LiveEvents): RunRecord {
  const events = isLiveRun(live) ? live.events : live
  if (events.length === 0 || areLiveEventsOutdated(stored, live)) return base

  const reduced = isLiveRun(live) ? live.reduce(base) : reduceRunEvents(live, runIdOf(stored), base)
  return isFinalRun(stored) ? mergeRunRecords(stored, reduced) : reduced
}

/** Lays the snapshot's active run and the open session's live events over the runs of one turn. */
export function applyRunEventsToTurn<Turn extends { runs: RunRecord[] }>(
  turn: Turn,
  runEvents: Readonly<Record<string, LiveEvents>>,
  runSessions: Readonly<Record<string, string>>,
  sessionId: string | null | undefined,
  activeRun?: RunRecord | null,
): Turn {
  const runs = recordsIn(turn.runs).map(run => {
    const runId = runIdOf(run)
    const base = withActiveRun(run, activeRun)
    const live = ownValue(runEvents, runId)
    const isOfOpenSession = Boolean(sessionId) && ownValue(runSessions, runId) === sessionId
    return live && isOfOpenSession ? withLiveEvents(run, base, live) : base
  })
  return { ...turn, runs }
}
