/*
 * Turns the raw states of an execution record into what a screen can show: a label, a tone, the
 * outcome, the text of a problem, and whether a delivery may be sent again. The functions keep no
 * state and take each record as it is. outcomeOf yields a status that fits both the label and the
 * tone.
 */
import type { OccurrenceDelivery, ScheduleOccurrence } from '@/services/api/records/schedules'
import { adjustBalanceMessage } from '@/services/api/httpErrorMessages'
import { NO_VALUE } from '@/utils/text'
import { ownValue } from '@/utils/values'

const StatusLabels: Record<string, string> = {
  done: '待确认',
  completed: '已完成',
  submitted: '已提交',
  pending: '待处理',
  submitting: '待处理',
  running: '处理中',
  failed: '执行失败',
  skipped: '已跳过',
  cancelled: '已取消',
  delivered: '已送达',
  queued: '已排队',
  unavailable: '不可用',
  waiting_for_input: '待处理',
  retry: '等待重试',
  retryable: '可重试',
  error: '失败',
  sent: '平台已接受',
  unknown: '待确认',
  partial: '部分完成',
  none: '未投递',
}

export function occurrenceStatusLabel(status?: string): string {
  // A status without a label is shown as it came.
  return status ? (ownValue(StatusLabels, status) ?? status) : NO_VALUE
}

export function statusTone(status = '') {
  if (['completed', 'delivered', 'sent'].includes(status)) return 'positive'
  if (['failed', 'error', 'unavailable'].includes(status)) return 'negative'
  // Whatever no list names, such as "running", is neutral.
  return ['unknown', 'partial', 'retry', 'retryable', 'waiting_for_input'].includes(status) ? 'warning' : 'neutral'
}

/** "done" only says that the scheduler has handed the task over; the run knows how it went. */
export function outcomeOf(occurrence: ScheduleOccurrence): string | undefined {
  if (occurrence.status !== 'done') return occurrence.status
  // An empty run_status also falls through to the status of the run.
  return occurrence.run_status || occurrence.run?.status || 'unknown'
}

export function problemOf({ error, reason, skip_reason, run }: ScheduleOccurrence): string {
  return adjustBalanceMessage(error || reason || skip_reason || run?.error || '')
}

export function canRetryDelivery({ status = '', execution_status, run_id }: OccurrenceDelivery): boolean {
  if (!['failed', 'unknown', 'unavailable'].includes(status)) return false
  // Without an execution_status there is no run to wait for. With one, the run must be known and
  // over: "running" gives false.
  return !execution_status || (!!run_id && ['completed', 'failed', 'cancelled'].includes(execution_status))
}
