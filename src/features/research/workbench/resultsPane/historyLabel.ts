import { objectOrEmpty } from '@/utils/values'
import { formatBeijingDateTime } from '../../results/format/researchTime'
import { runStatusLabel } from '../../results/runStatus'

/** Of a run in the list of the history picker. */
export function historyLabel(value: unknown): string {
  const run = objectOrEmpty(value)
  return `${formatBeijingDateTime(run.created_at || run.started_at) || '时间未记录'} · ${runStatusLabel(run.status)}`
}
