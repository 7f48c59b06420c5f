/** A run's process in the order it happened, with neighbouring actions in one group. */
import type { TimelineBlock } from '@/services/api/records/runs'
import type { MessageRecord } from '@/services/api/records/sessions'
import { compareWithinMessage } from '../../turns/views/runBlocks'
import type { GroupSummary } from './groupSummary'

/**
 * Consecutive blocks that are neither text nor image; there is at least one, as empty groups are
 * not emitted.
 */
export interface ActionsEntry {
  kind: 'actions'
  id: string
  blocks: TimelineBlock[]
  summary: GroupSummary
}

export interface BlockEntry {
  kind: 'text' | 'image'
  id: string
  block: TimelineBlock
}

export type ActivityEntry = ActionsEntry | BlockEntry | { kind: 'steering'; id: string; message: MessageRecord }

/**
 * Has either a block or a message. The "never" fields let a check of one tell TypeScript about the
 * other.
 */
type Step = { seq: number; position: number } & (
  { block: TimelineBlock; message?: never } | { block?: never; message: MessageRecord }
)

/**
 * A missing or unreadable seq counts as 0, which puts the block before those with a positive one.
 */
export function seqOf(block: TimelineBlock): number {
  return Number(block.seq) || 0
}

/**
 * Messages without an event_seq go to the end. Their positions continue after the blocks, so on an
 * equal seq a block precedes a message.
 */
function inOrder(blocks: TimelineBlock[], steering: MessageRecord[]): Step[] {
  const steps: Step[] = [
    ...blocks.map((block, position) => ({ block, position, seq: seqOf(block) })),
    ...steering.map((message, index) => ({
      message,
      position: blocks.length + index,
      seq: typeof message.event_seq === 'number' ? message.event_seq : Number.MAX_SAFE_INTEGER,
    })),
  ]
  // Each criterion counts only when the one before it gives 0; compareWithinMessage applies only
  // between two blocks.
  return steps.sort(
    (a, b) =>
      a.seq - b.seq || (a.block && b.block && compareWithinMessage(a.block, b.block)) || a.position - b.position,
  )
}

export function activityEntries(
  runId: string,
  blocks: TimelineBlock[],
  steering: MessageRecord[],
  summarize: (group: TimelineBlock[], isLast: boolean) => GroupSummary,
): ActivityEntry[] {
  const entries: ActivityEntry[] = []
  let group: TimelineBlock[] = []

  function closeGroup(isLast: boolean): void {
    if (group.length === 0) return
    // Named after the first block, so the id stays the same while further blocks join the end of
    // the group.
    const id = `action-group:${runId}:${group[0].id}`
    entries.push({ kind: 'actions', id, blocks: group, summary: summarize(group, isLast) })
    group = []
  }

  for (const { block, message } of inOrder(blocks, steering)) {
    if (block && block.kind !== 'text' && block.kind !== 'image') {
      group.push(block)
      continue
    }
    // Text, images and steering messages end the group. The blocks tool, thinking, text, tool thus
    // give a group of two, the text and a group of one. Only a group still open after the loop is
    // summarized as the last; a run that ends in text has none.
    closeGroup(false)
    if (!block) entries.push({ kind: 'steering', id: `steering:${runId}:${message.id}`, message })
    else if (block.kind === 'text') entries.push({ kind: 'text', id: `text:${runId}:${block.id}`, block })
    else entries.push({ kind: 'image', id: `image:${runId}:${block.image_run_id || runId}:${block.id}`, block })
  }
  closeGroup(true)
  return entries
}
