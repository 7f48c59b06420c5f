/** Counts, sizes, durations and times as bills show them. What is missing shows as a dash. */
import { groupThousands, NO_VALUE } from '@/utils/text'
import { isFiniteNumber, ownValue } from '@/utils/values'

export interface LabelValueRow {
  label: string
  value: string
}

const BYTES_PER_GIB = 1024 ** 3
const CHINA_OFFSET_MS = 8 * 3_600_000

const StateLabels: Record<string, string> = {
  pending: '待结算',
  collecting: '汇总中',
  processing: '结算中',
  settled: '已结算',
  needs_review: '待复核',
  active: '计费中',
  closing: '对账中',
  stopped: '已停止',
  released: '未扣费',
  no_charge: '未扣费',
  failed: '失败',
  refunded: '已退款',
}

export function textOrDash(value: unknown): string {
  return value == null || value === '' ? NO_VALUE : String(value)
}

export function stateLabel(state?: string): string {
  return ownValue(StateLabels, state ?? '') ?? textOrDash(state)
}

/** "1,234.5": at most `digits` decimals. */
export function formatNumber(value: unknown, digits = 2): string {
  const number = value == null ? NaN : Number(value)
  if (!Number.isFinite(number)) return NO_VALUE
  const [whole, fraction = ''] = Math.abs(number).toFixed(digits).split('.')
  const magnitude = `${groupThousands(whole)}.${fraction}`.replace(/\.?0*$/, '')
  return number < 0 && magnitude !== '0' ? `-${magnitude}` : magnitude
}

export function formatGibibytes(bytes: number, digits: number): string {
  return `${formatNumber(bytes / BYTES_PER_GIB, digits)} GiB`
}

/** Whether a sandbox is billed for the time in which it worked, instead of the time it was online. */
export function isActiveMinutePolicy(policy: unknown): boolean {
  return policy === 'active_minute_v1' || policy === 'active_aggregate_v2'
}

/** "1 小时 2 分钟 5 秒" */
export function formatActiveDuration(milliseconds: unknown): string {
  if (!isFiniteNumber(milliseconds) || milliseconds < 0) return NO_VALUE
  const seconds = Math.floor(milliseconds / 1000)
  const parts = { 小时: Math.floor(seconds / 3600), 分钟: Math.floor((seconds % 3600) / 60), 秒: seconds % 60 }
  const told = Object.entries(parts).filter(([, count]) => count > 0)
  return told.map(([unit, count]) => `${count} ${unit}`).join(' ') || '0 秒'
}

/** "2025-05-14 09:30:00" in China time. */
export function formatBillingTime(instant: string | number | null | undefined): string {
  const shifted = new Date(new Date(instant ?? NaN).getTime() + CHINA_OFFSET_MS)
  return Number.isNaN(shifted.getTime()) ? NO_VALUE : shifted.toISOString().slice(0, 19).replace('T', ' ')
}
