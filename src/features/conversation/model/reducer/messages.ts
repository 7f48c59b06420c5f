/** The assistant's messages: their streamed text and thinking, and the finished blocks that replace it. */
import type { TimelineBlock } from '@/services/api/records/runs'
import { filledText, isRecord, textOf, type UnknownRecord } from '@/utils/values'
import { assignFields, elapsedMs, idOf } from './fields'
import type { NumberedEvent, RunFold } from './runFold'
import type { TextKind } from './timeline'

type FinishedPart = UnknownRecord & { kind: TextKind; content: string }

function isFinishedPart(part: unknown): part is FinishedPart {
  return isRecord(part) && (part.kind === 'text' || part.kind === 'thinking') && typeof part.content === 'string'
}

/**
 * Numeric strings count too: "2" gives 2, while "x" or a missing index gives the fallback.
 */
function contentIndexOf(source: UnknownRecord, fallback: number): number {
  const index = Number(source.content_index ?? fallback)
  return Number.isFinite(index) ? index : fallback
}

/**
 * Run 'r' and seq 7 give `r:7`, so unnamed messages with different seqs stay apart.
 */
function madeUpMessageId(fold: RunFold, event: NumberedEvent): string {
  return `${fold.runId}:${event.seq}`
}

export function foldMessageStart(fold: RunFold, event: NumberedEvent): void {
  fold.hasMessageBoundaries = true
  fold.timeline.closeText(event.at)
  // Later deltas and ends without an id of their own are assigned to this message.
  fold.currentMessageId = idOf(event.message_id) ?? madeUpMessageId(fold, event)
}

export function foldDelta(fold: RunFold, event: NumberedEvent): void {
  const messageId = idOf(event.message_id) ?? fold.currentMessageId
  // Late deltas must not reopen a finished message. The current id outlives the message's end, so
  // a delta without an id is dropped as well until another message starts.
  if (messageId && fold.endedMessageIds.has(messageId)) return

  const { timeline } = fold
  const kind = event.type === 'text_delta' ? 'text' : 'thinking'
  fold.stages.enter(kind === 'text' ? 'answering' : 'thinking', event.at)
  timeline.closeText(event.at, kind === 'text' ? 'thinking' : 'text')

  const delta = String(event.delta ?? event.content ?? '')
  const contentIndex = contentIndexOf(event, 0)
  const id = messageId ? `${kind}:${messageId}:${contentIndex}` : `${kind}:${event.seq}`
  const slot = messageId ? timeline.find(id) : timeline.last()
  // With a message id, the block is found by its key, such as `text:m1:0`, wherever it stands.
  // Without one, only the last block can grow, and only while it is running, so text after a tool
  // call begins a new block.
  if (slot?.block.kind === kind && (messageId || slot.block.status === 'running')) {
    timeline.extend(slot, delta)
    return
  }

  const block: TimelineBlock = { id, kind, seq: event.seq, content: delta, status: 'running' }
  timeline.append(
    assignFields(block, { message_id: messageId, content_index: contentIndex, started_at: textOf(event.at) }),
  )
  if (messageId) fold.hasMessageBoundaries = true
}

function finishedBlocks(
  parts: unknown[],
  messageId: string,
  event: NumberedEvent,
  first?: TimelineBlock,
): TimelineBlock[] {
  // Finished blocks inherit the start and seq of the first streamed block, which keeps their place
  // in the run. If nothing was streamed, the end event supplies both, and a readable time gives a
  // duration of 0.
  const startedAt = first?.started_at ?? textOf(event.at)

  // The filter runs first, so unusable parts do not count towards the fallback index: a text part
  // after one dropped part gets 0, not 1.
  return parts.filter(isFinishedPart).map((part, position) => {
    const contentIndex = contentIndexOf(part, position)
    const block: TimelineBlock = { id: `${part.kind}:${messageId}:${contentIndex}`, kind: part.kind }
    return assignFields(block, {
      seq: first?.seq ?? event.seq,
      content: part.content,
      status: 'completed',
      message_id: messageId,
      content_index: contentIndex,
      started_at: startedAt,
      finished_at: textOf(event.at),
      duration_ms: elapsedMs(startedAt, event.at),
      stop_reason: filledText(part.stop_reason) ?? filledText(event.stop_reason),
    })
  })
}

export function foldMessageEnd(fold: RunFold, event: NumberedEvent): void {
  const { timeline } = fold
  const messageId = idOf(event.message_id) ?? fold.currentMessageId
  fold.hasMessageBoundaries = true
  // Recorded even when the event brings no blocks; the streamed text then stays and is only closed
  // below.
  if (messageId) fold.endedMessageIds.add(messageId)

  if (Array.isArray(event.blocks)) {
    // A message that was never named consists of the text streamed without a message id.
    const first = timeline.firstOfMessage(messageId)?.block
    const blocks = finishedBlocks(event.blocks, messageId ?? madeUpMessageId(fold, event), event, first)
    // Takes the original id, possibly undefined, to match the streamed text, although the new
    // blocks carry the made-up one. `first` has to be read before this replacement.
    timeline.replaceMessage(messageId, blocks)
  }
  timeline.closeText(event.at)
}
