/**
 * Folds the events of a run into the record that the conversation shows.
 *
 * The fold (`foldEvent`) knows only the events; the base record joins at the very end (`recordOf`). That is why a
 * live run can be folded on from where it stood, however often a new snapshot replaces its base.
 */
import { isTerminalRunStatus, type RunEvent, type RunRecord } from '@/services/api/records/runs'
import { filledText, textOf } from '@/utils/values'
import { foldCompaction } from './reducer/compaction'
import { foldEnd, outcomeOf } from './reducer/ending'
import { assignFields, elapsedMs } from './reducer/fields'
import { foldDelta, foldMessageEnd, foldMessageStart } from './reducer/messages'
import { foldImages, foldTask } from './reducer/outputs'
import { foldQuestion } from './reducer/questions'
import { createRunFold, type NumberedEvent, type RunFold } from './reducer/runFold'
import { foldOperationEnd, foldOperationStart, foldToolEnd, foldToolStart, foldToolUpdate } from './reducer/tools'
import { foldWarning, warningsOf } from './reducer/warnings'
import { tallyModelUsage, tallyStats, usageFieldsOf } from './reducer/usageTally'

export { pickNewerStage } from './reducer/stages'
export { FetchErrorCodes, normalizeToolDetail } from './reducer/toolDetail'

function foldStart(fold: RunFold, event: NumberedEvent): void {
  fold.createdAt ??= filledText(event.at)
  fold.rootTurnId = filledText(event.root_turn_id) ?? fold.rootTurnId
  fold.stages.enter(event.pi_reused === true ? 'waiting_model' : 'starting_pi', event.at)
}

function foldUsage(fold: RunFold, event: NumberedEvent): void {
  tallyModelUsage(fold.usage, event)
  fold.timeline.closeText(event.at)
}

function foldStats(fold: RunFold, event: NumberedEvent): void {
  tallyStats(fold.usage, event)
  if (event.phase === 'baseline') fold.stages.enter('waiting_model', event.at)
  if (event.phase === 'final') fold.stages.enter('finalizing', event.at)
}

const Handlers = new Map<string, (fold: RunFold, event: NumberedEvent) => void>([
  ['started', foldStart],
  ['assistant_message_start', foldMessageStart],
  ['thinking_delta', foldDelta],
  ['text_delta', foldDelta],
  ['assistant_message_end', foldMessageEnd],
  ['tool_start', foldToolStart],
  ['tool_update', foldToolUpdate],
  ['tool_end', foldToolEnd],
  ['tool_operation_started', foldOperationStart],
  ['tool_operation_finished', foldOperationEnd],
  ['tool_operation_uncertain', foldOperationEnd],
  ['task_update', foldTask],
  ['tool_images', foldImages],
  ['usage', foldUsage],
  ['session_stats', foldStats],
  ['stats_unavailable', foldStats],
  ['compaction_start', foldCompaction],
  ['compaction_update', foldCompaction],
  ['compaction_end', foldCompaction],
  ['workspace_warning', foldWarning],
  ['completed', foldEnd],
  ['failed', foldEnd],
  ['cancelled', foldEnd],
  ['suspended', foldEnd],
])

function isNumberedAfter(event: RunEvent, lastSeq: number): event is NumberedEvent {
  return Number.isInteger(event.seq) && Number(event.seq) > lastSeq
}

export function foldEvent(fold: RunFold, event: RunEvent): void {
  if (event.type === 'stage') {
    if (!fold.terminalEvent) fold.stages.announce(event.stage, { isBeforeFirstEvent: fold.lastSeq === 0 })
    return
  }
  if (!isNumberedAfter(event, fold.lastSeq)) return
  fold.lastSeq = event.seq
  if (fold.terminalEvent) return

  const handle = Handlers.get(event.type)
  if (handle) handle(fold, event)
  else if (textOf(event.type)?.startsWith('user_input_')) foldQuestion(fold, event)
}

/** The run as it stands. Nothing in the result is changed by folding on. */
export function recordOf(fold: RunFold, base: RunRecord): RunRecord {
  const baseStatus = String(base.status ?? 'running')
  // This runs once a frame, and V8 is several times slower at adding fields to a bare `{ ...base }`.
  const record: RunRecord = { id: fold.runId, ...base }

  assignFields(record, {
    id: fold.runId,
    status: fold.lastSeq > 0 ? 'running' : baseStatus,
    stage: fold.stages.current(base.stage, { hadEnded: isTerminalRunStatus(baseStatus) }),
    root_turn_id: fold.rootTurnId ?? base.root_turn_id,
    created_at: base.created_at || (fold.createdAt ?? base.created_at),
    timeline: fold.timeline.blocks(),
    process: fold.timeline.process(),
    warnings: warningsOf(fold, base),
    message_boundaries: fold.hasMessageBoundaries || base.message_boundaries === true,
    final_message_id: textOf(base.final_message_id),
    last_seq: fold.lastSeq,
  })
  assignFields(record, usageFieldsOf(fold.usage, base, fold.terminalEvent))
  if (fold.terminalEvent) assignFields(record, outcomeOf(fold.terminalEvent, base))

  if (typeof record.created_at === 'string' && typeof record.finished_at === 'string') {
    record.duration_ms = elapsedMs(record.created_at, record.finished_at)
  }
  return record
}

/** Changes none of its inputs; the result may share nested values with them. */
export function reduceRunEvents(events: readonly RunEvent[], runId: string, base: RunRecord = {}): RunRecord {
  const fold = createRunFold(runId)
  for (const event of events) foldEvent(fold, event)
  return recordOf(fold, base)
}
