/** Which blocks of a run are its answer, and which are the steps that led to it. */
import { runIdOf, type RunRecord, type TimelineBlock } from '@/services/api/records/runs'
import { filledText, recordsIn, textOf } from '@/utils/values'

interface RunBlocks {
  finalBlocks: TimelineBlock[]
  processBlocks: TimelineBlock[]
  /** The run is from before text was divided into messages. */
  legacy: boolean
}

/** A block that is in order stays the same object, so that it is not drawn again. */
function tidyBlock(block: TimelineBlock, fallbackId: string): TimelineBlock {
  if (filledText(block.id) && typeof (block.content ?? '') === 'string') return block
  return { ...block, id: String(block.id ?? '') || fallbackId, content: textOf(block.content) ?? '' }
}

/** Every block with a text id and, if any, a text content. */
export function tidyTimeline(timeline: readonly TimelineBlock[] | undefined, runId: string): TimelineBlock[] {
  return recordsIn(timeline).map((block, position) => tidyBlock(block, `${runId}:${position}`))
}

export function hasMessageBoundaries(run: RunRecord): boolean {
  return run.message_boundaries === true || recordsIn(run.timeline).some(block => filledText(block.message_id))
}

/** The finished blocks of one message share a `seq`. */
export function compareWithinMessage(a: TimelineBlock, b: TimelineBlock): number {
  const isSameMessage = Boolean(a.message_id) && a.message_id === b.message_id
  return isSameMessage ? (a.content_index ?? 0) - (b.content_index ?? 0) : 0
}

function isOfFinalMessage(block: TimelineBlock, run: RunRecord): boolean {
  if (!filledText(run.final_message_id) || block.message_id !== run.final_message_id) return false
  if (run.status === 'completed') return true
  return run.status === 'failed' && (block.stop_reason === 'stop' || block.stop_reason === 'length')
}

export function splitRunBlocks(run: RunRecord): RunBlocks {
  const blocks = tidyTimeline(run.timeline, runIdOf(run))
  const status = run.status ?? 'unknown'
  const legacy = !hasMessageBoundaries(run) && (status === 'completed' || status === 'unknown')

  const finalBlocks = blocks
    .filter(block => block.kind === 'text' && (legacy || isOfFinalMessage(block, run)))
    .sort(compareWithinMessage)
  const finalIds = new Set(finalBlocks.map(block => block.id))
  return { finalBlocks, processBlocks: blocks.filter(block => !finalIds.has(block.id)), legacy }
}

/** The run's own id first, then those of the runs that it stands for. */
export function runIdsOf(run: RunRecord): string[] {
  const included = Array.isArray(run.included_run_ids) ? run.included_run_ids : []
  return [...new Set([runIdOf(run), run.run_id, ...included].filter(Boolean).map(String))]
}

/** Not a command, not a clone or fork, and not inherited in part. */
export function isOrdinaryRun(run: RunRecord): boolean {
  return !run.command && !run.session_operation && !run.inherited_partial
}
