// The records that go over the wire, made from the state.
import { reduceRunEvents } from '../../src/features/conversation/model/runReducer'
import type { RunRecord, TimelineBlock } from '../../src/services/api/records/runs'
import type {
  SessionContext,
  SessionRecord,
  SessionSnapshot,
  TurnRecord,
  UserInputRequest,
} from '../../src/services/api/records/sessions'
import { isRecord } from '../../src/utils/values'
import { isoTime } from '../core/time'
import { pathIdOf, pathRevisionOf, type Run, type Session, type Turn } from './state'

/**
 * Builds the record afresh from the log on every call, starting from the run's base, so storedRun
 * and snapshotOf agree for the same log.
 */
export function reduceRun(run: Run): RunRecord {
  return reduceRunEvents(run.log, run.id, run.base)
}

/**
 * Joins the text blocks filed under the final message, with a blank line between them. Without a
 * timeline or a matching block it gives an empty text.
 */
export function answerTextOf(record: RunRecord): string {
  const blocks = (record.timeline ?? []).filter(block => isAnswerBlock(block, record))
  return blocks.map(block => block.content).join('\n\n')
}

function isAnswerBlock(block: TimelineBlock, record: RunRecord): boolean {
  return block.kind === 'text' && block.message_id === record.final_message_id
}

function websiteSourcesOf(timeline: TimelineBlock[]) {
  return timeline.flatMap(({ detail }) =>
    detail?.kind === 'fetch' && detail.title ? [{ url: `https://${detail.host}/`, site_name: detail.title }] : [],
  )
}

/** The snapshot of a file that the agent read is no result. */
function isResultImage(block: TimelineBlock, timeline: TimelineBlock[]): boolean {
  // The read and its image are linked by tool_call_id alone, wherever the two blocks stand in the
  // timeline.
  const isRead = timeline.some(({ name, tool_call_id }) => name === 'read' && tool_call_id === block.tool_call_id)
  return block.kind === 'image' && !isRead
}

/** A finished run carries only its results; the way to them is read from the process pages. */
function storedRun(run: Run): RunRecord {
  const record = reduceRun(run)
  const timeline = record.timeline ?? []
  // A run still going keeps its whole timeline; besides that only status and stage come from the
  // reduced record, the rest from the base.
  if (!run.hasEnded) return { ...run.base, status: record.status, stage: record.stage, timeline }

  // A run that ended in another status may have no final message, so all its text stays; the
  // answer test alone could leave nothing to show.
  const keepsAllText = record.status !== 'completed'
  const results = timeline.filter(
    block => isResultImage(block, timeline) || isAnswerBlock(block, record) || (keepsAllText && block.kind === 'text'),
  )
  // The sources are taken from the full timeline because the filter can drop the blocks that name
  // them. With five blocks and two kept, process_has_more is true. Fields set to undefined drop
  // out of the JSON.
  return {
    ...record,
    stage: undefined,
    native_events: undefined,
    timeline: results,
    website_sources: websiteSourcesOf(timeline),
    process: [],
    process_count: record.process?.length ?? 0,
    process_has_more: timeline.length > results.length,
  }
}

export function turnRecord(session: Session, turn: Turn): TurnRecord {
  // indexOf compares by identity, so pass the turn held in session.turns: a copy would get ordinal
  // 0.
  return {
    id: turn.id,
    ordinal: session.turns.indexOf(turn) + 1,
    messages: turn.messages,
    runs: [storedRun(turn.run)],
    feedback: turn.feedback,
  }
}

export function contextOf(session: Session): SessionContext {
  const userMessages = session.turns.flatMap(turn => turn.messages).filter(message => message.role === 'user')
  return {
    state: session.contextState,
    revision: session.contextRevision,
    messages: userMessages.map(({ id, can_edit = false, edit_capability_state, edit_unavailable_reason }) => ({
      id,
      can_edit,
      edit_capability_state,
      edit_unavailable_reason,
    })),
  }
}

export function activityOf(session: Session) {
  return {
    state: session.activeRun ? 'running' : 'idle',
    completion_seq: session.completionSeq,
    read_completion_seq: session.readCompletionSeq,
  }
}

export function sessionRecord(session: Session): SessionRecord {
  return {
    id: session.id,
    title: session.title,
    pinned: session.pinned,
    updated_at: isoTime(session.updatedAt),
    active_run_id: session.activeRun?.id ?? null,
    current_path_id: pathIdOf(session),
    path_revision: pathRevisionOf(session),
    activity: activityOf(session),
    native_context: contextOf(session),
  }
}

/** The question is open, or its answer has not reached the run yet. */
export function isUndelivered({ status, delivery_state }: UserInputRequest): boolean {
  // An answered request with no delivery_state yet still counts as undelivered. Both "consumed"
  // and "failed" end the wait, so a failed delivery no longer blocks.
  return status === 'pending' || (status === 'answered' && delivery_state !== 'consumed' && delivery_state !== 'failed')
}

/**
 * The revision is a text of two counters: session.revision 7 with 12 logged events gives "7.12".
 * Compare it for equality, not as a number, since "7.9" comes before "7.10". Without an active run
 * the second part is 0.
 */
export function snapshotOf(session: Session): SessionSnapshot {
  const run = session.activeRun
  return {
    session: sessionRecord(session),
    active_run: run && { ...run.base, stage: reduceRun(run).stage },
    user_inputs: { requests: session.userInputs, blocked: session.userInputs.some(isUndelivered) },
    queue: {
      messages: session.queue.map(({ id, status, submission }) => ({
        id,
        status,
        text: submission.text,
        delivery_mode: submission.deliveryMode,
        workspace_references: submission.workspaceReferences,
        asset_references: submission.assetReferences,
      })),
      paused: session.isQueuePaused,
      active_run_id: run?.id ?? null,
    },
    context: contextOf(session),
    // The stage of a live run moves on without a push, and it is content too.
    revision: `${session.revision}.${run?.log.length ?? 0}`,
  }
}

/** To be called after every change of a session. */
export function pushSnapshot(session: Session, fields: Partial<SessionSnapshot> = {}): void {
  // Counted even when nobody listens, so that the next snapshot asked for carries a new revision.
  session.revision += 1
  if (session.listeners.size === 0) return
  // Built once and shared by all listeners, so none may change it. The given fields go last and
  // replace the parts just built.
  const snapshot = { ...snapshotOf(session), ...fields }
  for (const listener of session.listeners) listener('snapshot', snapshot)
}

/** What the runs of the current path announced; of an output announced twice, the later state. */
export function outputsOf(session: Session) {
  const resources = new Map<string, object>()
  const tasks = new Map<string, object>()
  for (const { run } of session.turns) {
    for (const event of run.log) {
      const announced: unknown[] = Array.isArray(event.resources) ? event.resources : [event.resource]
      for (const resource of announced.filter(isRecord)) {
        const source = { source_session_id: session.id, source_run_id: run.id }
        // Setting a known key replaces the value but keeps its first place in the Map. The key
        // holds no run id, so a resource announced again by a later run appears once, with that
        // later run as its source.
        resources.set(`${resource.kind}:${resource.id}`, { ...resource, ...source })
      }
      if (isRecord(event.task)) {
        const source = { session_id: session.id, source_run_id: run.id }
        // The key includes the run, so the same task id in two runs stays two entries. Within a
        // run, run_id is preferred to id.
        tasks.set(`${run.id}:${event.task.run_id ?? event.task.id}`, { ...event.task, ...source })
      }
    }
  }
  return { resources: [...resources.values()], tasks: [...tasks.values()] }
}
