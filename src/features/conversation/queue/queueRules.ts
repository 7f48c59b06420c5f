import type { QueuedMessage } from '@/services/api/records/sessions'
import { adjustBalanceMessage } from '@/services/api/httpErrorMessages'
import { isNonBlankText, ownValue } from '@/utils/values'

const StatusLabels: Record<QueuedMessage['status'], string> = {
  pending: '',
  dispatching: '发送中',
  rejected: '未能发送',
  uncertain: '状态待确认',
  consumed: '已发送',
  cancelled: '已取消',
}

/** A status that we do not know shows as it came. */
export function statusLabel({ status }: QueuedMessage): string {
  return ownValue(StatusLabels, status) ?? status
}

export function messageTag({ source, delivery_mode }: QueuedMessage): string {
  if (source === 'schedule') return '定时任务'
  return delivery_mode === 'steer' ? '引导' : ''
}

/** It can still be removed or edited. */
export function isWaiting({ status }: QueuedMessage): boolean {
  return status === 'pending' || status === 'rejected'
}

export function canSteer({ status, delivery_mode, source }: QueuedMessage, activeRunId: string | null): boolean {
  return status === 'pending' && delivery_mode === 'queue' && source !== 'schedule' && Boolean(activeRunId)
}

export function messageNotice({ status, error_code, user_message, error }: QueuedMessage): string {
  if (error_code === 'session_path_changed') return '会话路径已变化，请取消此条后重新发送'
  if (status === 'uncertain') return '服务端状态尚未确认，请等待队列轮询结果'
  const told = [user_message, error].find(isNonBlankText)
  if (told) return adjustBalanceMessage(told, error_code)
  return status === 'rejected' ? '消息未能发送，请编辑后重试。' : ''
}
