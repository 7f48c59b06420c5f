/** The answers that a run gives, as messages. */
import { runIdOf, type RunRecord, type TimelineBlock } from '@/services/api/records/runs'
import type { MessageRecord } from '@/services/api/records/sessions'
import { isNonBlankText, isRecord, recordsIn } from '@/utils/values'
import { extractResourceUris } from '../../model/referenceLinks'
import { hasMessageBoundaries, isOrdinaryRun, splitRunBlocks } from './runBlocks'

const SUMMARY_SUFFIX = ':summary'

/** The answer is the run's closing summary, standing in for a reply that the model did not give. */
export function isSummaryAnswer(message: MessageRecord): boolean {
  return String(message.id).endsWith(SUMMARY_SUFFIX)
}

/** The answer of such a run comes from the run itself: its stored assistant message would say the same twice. */
export function hasAnswerMaterial(run: RunRecord): boolean {
  const hasText = recordsIn(run.timeline).some(block => block.kind === 'text')
  return hasText || hasMessageBoundaries(run) || isRecord(run.final_summary)
}

function hasDeliveredImage(blocks: TimelineBlock[]): boolean {
  const isReadCall = (callId?: string) =>
    Boolean(callId) &&
    blocks.some(({ kind, name, tool_call_id }) => kind === 'tool' && name === 'read' && tool_call_id === callId)

  return blocks.some(block => {
    if (block.kind !== 'image' || typeof block.image?.image_id !== 'string') return false
    return block.name ? block.name !== 'read' : !block.image_source_path && !isReadCall(block.tool_call_id)
  })
}

function summaryTextOf(run: RunRecord): string | undefined {
  const summary = run.final_summary
  if (!isNonBlankText(summary?.text) || !isOrdinaryRun(run)) return undefined
  if (run.status !== 'completed' && run.status !== 'failed') return undefined
  // Without a link to a result, the system's words about a failure only repeat the error below them.
  if (run.status === 'failed' && summary.source === 'fallback' && extractResourceUris(summary.text).length === 0) {
    return undefined
  }
  return hasDeliveredImage(recordsIn(run.timeline)) ? undefined : summary.text
}

export function answersOf(run: RunRecord): MessageRecord[] {
  const runId = runIdOf(run)
  const answer = (id: string, content: string): MessageRecord => ({ id, role: 'assistant', content, run_id: runId })

  const answers = splitRunBlocks(run).finalBlocks.flatMap(({ id, content }) =>
    isNonBlankText(content) ? [answer(id, content)] : [],
  )
  if (answers.length > 0) return answers
  const summary = summaryTextOf(run)
  return summary ? [answer(runId + SUMMARY_SUFFIX, summary)] : []
}
