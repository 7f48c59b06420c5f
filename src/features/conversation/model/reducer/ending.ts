/** The terminal event: what becomes of unfinished blocks, and what the record says about the outcome. */
import { runErrorMessage } from '@/services/api/runErrorMessages'
import type { RunEvent, RunRecord, TimelineBlock } from '@/services/api/records/runs'
import { filledText, textOf } from '@/utils/values'
import { elapsedMs } from './fields'
import type { NumberedEvent, RunFold } from './runFold'
import { changesWorkspace } from './tools'

function cutShort(block: TimelineBlock, runStatus: string, at: string | undefined): Partial<TimelineBlock> {
  if (block.kind === 'tool') {
    // The run ended before the tool reported back, so even a completed run leaves its result
    // uncertain.
    if (block.execution_status === 'executing') {
      return { status: 'uncertain', execution_status: 'uncertain', execution_finished_at: at }
    }
    // A workspace change without any execution status was never confirmed, so a completed run
    // marks it 'observed' instead of 'completed'. In a failed run it simply becomes 'failed'.
    const isUnconfirmed = runStatus === 'completed' && changesWorkspace(block) && !block.execution_status
    return { status: isUnconfirmed ? 'observed' : runStatus }
  }

  // A compaction still running in a completed or failed run becomes 'interrupted'; in a cancelled
  // run it becomes 'cancelled', like running text.
  const isInterrupted = block.kind === 'compaction' && runStatus !== 'cancelled'
  return { status: isInterrupted ? 'interrupted' : runStatus, duration_ms: elapsedMs(block.started_at, at) }
}

export function foldEnd(fold: RunFold, event: NumberedEvent): void {
  const at = textOf(event.at)
  // From here on the live run refuses stage events, because it checks this field.
  fold.terminalEvent = event
  for (const slot of fold.timeline.running()) {
    fold.timeline.update(slot, { ...cutShort(slot.block, event.type, at), finished_at: at })
  }
}

/**
 * The event type doubles as the run's status. Time, summary and error fall back to the base where
 * the event gives none; the final message id does not.
 */
export function outcomeOf(terminalEvent: RunEvent, base: RunRecord): Partial<RunRecord> {
  const { type, at, final_message_id, final_summary, user_message, error, message, error_code } = terminalEvent
  const outcome: Partial<RunRecord> = {
    status: type,
    finished_at: filledText(at) ?? base.finished_at,
    final_message_id: textOf(final_message_id),
    final_summary: (final_summary as RunRecord['final_summary']) ?? base.final_summary,
    error: filledText(user_message) ?? filledText(error) ?? filledText(message) ?? base.error,
  }

  if (type === 'failed') {
    // The server's own text only chooses between the catalogue's wordings; the user never reads it.
    outcome.error_code = textOf(error_code)
    // Needs the code and the error text assigned above, and replaces that text.
    outcome.error = runErrorMessage({ error_code: outcome.error_code, error: outcome.error })
  }
  return outcome
}
