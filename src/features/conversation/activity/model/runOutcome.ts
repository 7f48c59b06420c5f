/** What there is to say about a run beside its steps. */
import { adjustBalanceMessage } from '@/services/api/httpErrorMessages'
import type { TimelineBlock } from '@/services/api/records/runs'
import { runErrorMessage } from '@/services/api/runErrorMessages'
import { ownValue, recordsIn } from '@/utils/values'
import { durationText } from '../../turns/views/durationText'
import { isOrdinaryRun } from '../../turns/views/runBlocks'
import type { ActionsEntry, BlockEntry } from './activityEntries'
import { isRunningCompaction, isWaitingForUser } from './blockFacts'
import type { RunActivityView } from './runActivity'

const WarningTexts: Readonly<Record<string, string>> = {
  workspace_unarchived_files: '本轮在工作区根目录产生了未归档文件，请移入任务目录',
  workspace_archive_failed: '任务归档状态更新失败，已产生的文件仍保留，请到文件目录核对',
}

/**
 * Warnings of all runs are put in one list first, so an id reported by several runs is shown once.
 * The first row with an id is the one that counts, and codes without a text here are left out.
 */
export function warningsOf(views: RunActivityView[]): { id: string; text: string }[] {
  const warnings = views.flatMap(view => recordsIn(view.run.warnings))
  return warnings.flatMap(({ id, code }, index) => {
    const text = ownValue(WarningTexts, code)
    return text && warnings.findIndex(other => other.id === id) === index ? [{ id, text }] : []
  })
}

/**
 * A missing or unreadable start time parses to NaN and gives the general text without a duration.
 */
export function elapsedText(startedAt: string | undefined, now: number): string {
  const start = Date.parse(startedAt ?? '')
  return Number.isNaN(start) ? '执行中' : `已处理 ${durationText(now - start)}`
}

/** Whether something is really going on in the group, given that it is the last entry of a working run. */
export function isGroupAtWork({ blocks }: ActionsEntry, stage: string): boolean {
  // Needs a group with at least one block. A running compaction counts wherever it stands in the
  // group, but a running step only as the last block.
  const last = blocks[blocks.length - 1]
  if (last.status === 'running' || blocks.some(isRunningCompaction)) return true
  // While the run waits for the model, its last group counts as active even if its steps are done,
  // unless it ends in a compaction.
  return stage === 'waiting_model' && last.kind !== 'compaction'
}

/** The text at the very end of a live process. If the run ends now, it is the answer. */
export function trailingTextOf(views: RunActivityView[]): BlockEntry | undefined {
  // Undefined for an empty list, hence the optional chaining below. With stageOnly set, the stage
  // line follows the entries, so the last text is no longer the end of the process.
  const view = views[views.length - 1]
  const entry = view?.live && !view.stageOnly ? view.entries[view.entries.length - 1] : undefined
  return entry?.kind === 'text' ? entry : undefined
}

function textBlocksOf(view: RunActivityView): TimelineBlock[] {
  return view.entries.flatMap(entry => (entry.kind === 'text' ? [entry.block] : []))
}

/**
 * The flags do not cover a question block still open in a finished or earlier run, so the entries
 * are searched as well.
 */
function isAwaitingInput(view: RunActivityView): boolean {
  const hasOpenQuestion = view.entries.some(entry => entry.kind === 'actions' && entry.blocks.some(isWaitingForUser))
  return view.waiting || view.resuming || hasOpenQuestion
}

/** What a run that broke off had written by then. */
export function partialTextOf(view: RunActivityView): string {
  // Other statuses give an empty string, so a completed run's texts are never passed off as a
  // partial answer.
  if (view.run.status !== 'failed' && view.run.status !== 'cancelled') return ''
  return textBlocksOf(view)
    .map(block => block.content ?? '')
    .join('')
}

export function missingReplyNote(view: RunActivityView): string {
  const { run } = view
  // A completed run is neither waiting nor resuming, so isAwaitingInput matters here for a
  // question block left open. Runs without message_boundaries are not held to owe a reply.
  const owesReply = run.status === 'completed' && run.message_boundaries && isOrdinaryRun(run) && !isAwaitingInput(view)
  // A final message, a summary or a delivered picture each counts as the reply.
  if (!owesReply || run.final_message_id || run.final_summary || view.deliveredImages.length > 0) return ''
  return view.hasProcess ? '模型未生成最终回复。展开执行过程可查看已保留内容。' : '模型未生成最终回复。'
}

/**
 * Null for a run that has not failed. hasKeptText tells whether text written before the failure is
 * still among the entries.
 */
export function failureOf(view: RunActivityView): { message: string; hasKeptText: boolean } | null {
  const { run } = view
  if (run.status !== 'failed') return null
  const message = adjustBalanceMessage(runErrorMessage(run, true), run.error_code)
  return { message, hasKeptText: textBlocksOf(view).length > 0 }
}

/**
 * The open question is tested first, so a suspended run that waits for the user is not also
 * reported as suspended.
 */
export function stopNote(view: RunActivityView): string {
  if (isAwaitingInput(view)) return ''
  if (view.run.status === 'cancelled') return '已取消'
  return view.run.status === 'suspended' ? '运行已挂起' : ''
}
