/*
 * Turns the status of a run, whatever its type, into a label and into yes-or-no answers about its
 * progress. The label and the terminal check read it through valueText, while the active check
 * compares the raw value with two exact strings.
 */
import { NO_VALUE } from '@/utils/text'
import { ownValue } from '@/utils/values'
import { valueText } from './format/looseValues'

const RunStatusLabels: Record<string, string> = {
  queued: '排队中',
  pending: '待执行',
  authorizing: '费用准入中',
  running: '执行中',
  cancelling: '取消中',
  succeeded: '成功',
  completed: '已完成',
  failed: '失败',
  cancelled: '已取消',
  no_valid_candidates: '无有效候选',
}

export const UnfinishedStatuses = [
  'queued',
  'pending',
  'running',
  'authorizing',
  'validating',
  'cancelling',
  'processing',
]
const TerminalStatuses = ['succeeded', 'completed', 'failed', 'cancelled', 'no_valid_candidates']

export function runStatusLabel(status: unknown): string {
  const text = valueText(status)
  // A status that has no label is shown as it was sent; only an empty text becomes NO_VALUE.
  return ownValue(RunStatusLabels, text) ?? (text || NO_VALUE)
}

export function isTerminalResearchStatus(status: unknown): boolean {
  return TerminalStatuses.includes(valueText(status))
}

export function isActiveRunStatus(status: unknown): boolean {
  return status === 'queued' || status === 'running'
}
