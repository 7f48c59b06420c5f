import { ownValue } from '@/utils/values'

const StatusLabels: Record<string, string> = {
  pending: '处理中',
  completed: '已完成',
  skipped: '已跳过',
  conflict: '有冲突',
  unknown: '结果未知',
  failed: '失败',
  requires_confirmation: '待确认',
}

/** A word of the gateway's that is not known here shows as it came. */
export const operationStatusLabel = (status: string) => ownValue(StatusLabels, status) ?? status
