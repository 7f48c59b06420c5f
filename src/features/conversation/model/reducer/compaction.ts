/*
 * Folds the events of a context compaction into one timeline block, found again by its id. An
 * event that does not fit the block's state is dropped before it can touch the block or the run's
 * stage. Accepted events refresh the content, and the end event also settles status and duration.
 */
import type { TimelineBlock } from '@/services/api/records/runs'
import { amountOf, filledText, textOf } from '@/utils/values'
import { assignFields, elapsedMs, idOf } from './fields'
import type { NumberedEvent, RunFold } from './runFold'

const EndStatuses: readonly unknown[] = ['completed', 'failed', 'cancelled', 'interrupted']

/**
 * An update may open a block whose start was missed, but an end may not. Once a block has left
 * 'running', further events for its id are ignored, as is an end whose status is not in
 * `EndStatuses`.
 */
function applies(event: NumberedEvent, known: TimelineBlock | undefined): boolean {
  if (!known) return event.type !== 'compaction_end'
  if (known.status !== 'running' || event.type === 'compaction_start') return false
  return event.type === 'compaction_update' || EndStatuses.includes(event.status)
}

function newCompaction(id: string, event: NumberedEvent): TimelineBlock {
  const block: TimelineBlock = {
    id,
    kind: 'compaction',
    seq: event.seq,
    name: '压缩上下文',
    content: '',
    status: 'running',
  }
  return assignFields(block, { started_at: textOf(event.at) })
}

export function foldCompaction({ timeline, stages }: RunFold, event: NumberedEvent): void {
  const id = `compaction:${idOf(event.compaction_id) ?? event.seq}`
  const known = timeline.find(id)
  if (!applies(event, known?.block)) return

  const slot = known ?? timeline.append(newCompaction(id, event))
  const isEnd = event.type === 'compaction_end'
  // An event without summary or message keeps the content shown so far.
  timeline.update(slot, {
    content: filledText(event.summary) ?? filledText(event.message) ?? slot.block.content,
    detail: event,
  })
  if (isEnd) {
    timeline.update(slot, {
      status: textOf(event.status),
      finished_at: textOf(event.at),
      duration_ms: amountOf(event.duration_ms) ?? elapsedMs(slot.block.started_at, event.at),
    })
  }
  stages.enter(isEnd ? 'waiting_model' : 'compacting', event.at)
}
