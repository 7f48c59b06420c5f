/** Tool calls, and the workspace operations that report whether a call's change was really carried out. */
import type { TimelineBlock, ToolDetail } from '@/services/api/records/runs'
import { amountOf, booleanOf, filledText, textOf } from '@/utils/values'
import { assignFields, elapsedMs, idOf } from './fields'
import type { NumberedEvent, RunFold } from './runFold'
import type { Slot } from './timeline'
import { normalizeToolDetail } from './toolDetail'

/**
 * Copied onto the block only where an event carries them, so a report without one keeps the
 * earlier value.
 */
const Fingerprints = ['fingerprint', 'file_fingerprint', 'post_file_fingerprint'] as const

/** Without an operation report such a call was only seen to end: nobody confirmed its change. */
export function changesWorkspace(tool: TimelineBlock): boolean {
  return tool.name === 'write' || tool.name === 'edit' || tool.name === 'bash'
}

function nameOf(event: NumberedEvent): string | undefined {
  return filledText(event.name) ?? filledText(event.tool)
}

function detailOf(tool: TimelineBlock): ToolDetail | undefined {
  return tool.detail as ToolDetail | undefined
}

/**
 * An event with a call id matches by that id alone. Without one, only an end event may claim a
 * call, the latest running one of its name; a start without an id therefore gets a new block.
 */
function findCall({ timeline }: RunFold, event: NumberedEvent): Slot | undefined {
  const callId = idOf(event.tool_call_id)
  if (callId) return timeline.find(`tool:${callId}`)
  return event.type === 'tool_end' ? timeline.latestRunningTool(nameOf(event)) : undefined
}

/**
 * The id must have the form that `findCall` looks up. Without a call id the event's sequence
 * number stands in, as in `tool:seq-12`. A call first seen at its end gets no start time, since
 * the event's time is that of the end.
 */
function newCall(event: NumberedEvent): TimelineBlock {
  const callId = idOf(event.tool_call_id)
  const id = callId ? `tool:${callId}` : `tool:seq-${event.seq}`
  const block: TimelineBlock = { id, kind: 'tool', seq: event.seq, content: '', status: 'running', duration_ms: null }
  return assignFields(block, { started_at: event.type === 'tool_end' ? undefined : textOf(event.at) })
}

/** Finds or creates the event's block and takes over what every tool event says about its call. */
function describeCall(fold: RunFold, event: NumberedEvent): Slot {
  const slot = findCall(fold, event) ?? fold.timeline.append(newCall(event))
  fold.timeline.update(slot, {
    name: nameOf(event) ?? slot.block.name ?? '工具',
    detail: normalizeToolDetail(event.detail ?? event.tool_detail, detailOf(slot.block)),
    tool_call_id: idOf(event.tool_call_id) ?? slot.block.tool_call_id,
  })
  return slot
}

/**
 * A fetch keeps the content its block already has, so text carried by the event is not shown. This
 * relies on `describeCall` having stored name and detail before.
 */
function contentAfter(event: NumberedEvent, tool: TimelineBlock): string | undefined {
  const isFetch = detailOf(tool)?.kind === 'fetch' || tool.name === 'mirt_web_fetch'
  if (isFetch) return tool.content
  return filledText(event.content) ?? filledText(event.message) ?? filledText(event.error) ?? tool.content
}

/**
 * Once an operation has reported, its status outranks the end of the call. The exception is an
 * error after a successful execution: 'executed' with `is_error` gives 'failed', while a call
 * still 'executing' keeps its 'running'.
 */
function statusAtToolEnd(event: NumberedEvent, tool: TimelineBlock): string | undefined {
  const isError = event.is_error === true
  if (tool.operation_id || tool.execution_status) {
    return isError && tool.execution_status === 'executed' ? 'failed' : tool.status
  }
  if (isError) return 'failed'
  return changesWorkspace(tool) ? 'observed' : 'completed'
}

export function foldToolStart(fold: RunFold, event: NumberedEvent): void {
  const slot = describeCall(fold, event)
  fold.timeline.closeText(event.at)
  // `slot.block` is read anew because `describeCall` replaced the block; one held from before
  // would lack the new name and detail.
  fold.timeline.update(slot, { content: contentAfter(event, slot.block) })
  fold.stages.enter(`tool:${slot.block.name}`, event.at)
}

export function foldToolUpdate(fold: RunFold, event: NumberedEvent): void {
  // Without an id there is no telling which call is meant, and `describeCall` would append a new
  // block for each update.
  if (!idOf(event.tool_call_id)) return
  const known = findCall(fold, event)
  // A late update must not alter a call that has ended. An unknown call is still created, in case
  // its update is the first event seen.
  if (!known || known.block.status === 'running') describeCall(fold, event)
}

export function foldToolEnd(fold: RunFold, event: NumberedEvent): void {
  const slot = describeCall(fold, event)
  fold.timeline.closeText(event.at)
  fold.timeline.update(slot, {
    content: contentAfter(event, slot.block),
    status: statusAtToolEnd(event, slot.block),
    finished_at: textOf(event.at),
    duration_ms: amountOf(event.duration_ms) ?? null,
  })

  // Asked only after the update, which takes an ended call out of the running ones. With two calls
  // at once, the end of one puts the stage back on the other.
  const stillRunning = fold.timeline.latestRunningTool()
  fold.stages.enter(stillRunning ? `tool:${stillRunning.block.name}` : 'waiting_model', event.at)
}

/** Nothing for an event that does not say which call and which operation it is about. */
function describeOperation(fold: RunFold, event: NumberedEvent): Slot | undefined {
  const operationId = filledText(event.operation_id)
  if (!operationId || !filledText(event.tool_call_id)) return undefined

  const slot = describeCall(fold, event)
  const identity: Partial<TimelineBlock> = { operation_id: operationId }
  // Tested against undefined, so a null sent by the event is stored too.
  for (const name of Fingerprints) {
    if (event[name] !== undefined) identity[name] = event[name]
  }
  fold.timeline.closeText(event.at)
  fold.timeline.update(slot, identity)
  return slot
}

export function foldOperationStart(fold: RunFold, event: NumberedEvent): void {
  const slot = describeOperation(fold, event)
  if (!slot) return

  // Undefined removes a field, so a repeated start wipes the outcome of an earlier end. The start
  // times survive: the first one known is kept.
  fold.timeline.update(slot, {
    status: 'running',
    started_at: slot.block.started_at ?? textOf(event.at),
    finished_at: undefined,
    duration_ms: null,
    execution_status: 'executing',
    execution_started_at: slot.block.execution_started_at ?? textOf(event.at),
    execution_finished_at: undefined,
    execution_success: undefined,
    execution_is_error: undefined,
    execution_error: undefined,
    execution_error_code: undefined,
  })
  fold.stages.enter(`tool:${slot.block.name}`, event.at)
}

function resultOf(event: NumberedEvent): 'completed' | 'failed' | 'uncertain' {
  // An empty error string counts as an outcome: `{ error: '' }` alone gives 'completed', whereas
  // an event with none of the three fields gives 'uncertain'.
  const hasOutcome =
    typeof event.is_error === 'boolean' || typeof event.success === 'boolean' || typeof event.error === 'string'
  if (event.type === 'tool_operation_uncertain' || !hasOutcome) return 'uncertain'
  return event.is_error === true || event.success === false || event.error ? 'failed' : 'completed'
}

export function foldOperationEnd(fold: RunFold, event: NumberedEvent): void {
  const slot = describeOperation(fold, event)
  if (!slot) return

  // Blocks are replaced, not edited, so this keeps the status, detail and start time from before
  // the update below.
  const tool = slot.block
  const result = resultOf(event)
  // A completed operation does not undo a failed or cancelled call: the block keeps that status
  // while `execution_status` still becomes 'executed'.
  const staysUnsuccessful = result === 'completed' && (tool.status === 'failed' || tool.status === 'cancelled')
  // An error code alone reaches the detail only when the result is a failure.
  const error = event.error || (result === 'failed' && event.error_code)

  fold.timeline.update(slot, {
    status: staysUnsuccessful ? tool.status : result,
    detail: error ? normalizeToolDetail({ error }, detailOf(tool)) : tool.detail,
    finished_at: textOf(event.at),
    duration_ms: amountOf(event.duration_ms) ?? elapsedMs(tool.started_at, event.at),
    execution_status: result === 'completed' ? 'executed' : result,
    execution_finished_at: textOf(event.at),
    execution_success: booleanOf(event.success),
    execution_is_error: booleanOf(event.is_error),
    execution_error: event.error === null ? null : textOf(event.error),
    execution_error_code: textOf(event.error_code),
  })
  fold.stages.enter('waiting_model', event.at)
}
