/*
 * Turns a sandbox status and the server's time into the Chinese texts shown for it: state label,
 * idle countdown, resource rows, billing lines and a summary to copy. Nothing is stored here, so
 * the same status and time give the same text. Small formatters for percentages, bytes and
 * configuration are shared by the rows and the summary, and the billing rule is shared by the
 * billing lines and the summary. A null status is accepted except by the summary, and absent
 * percentages and byte counts come out as NO_VALUE.
 */
import {
  formatActiveDuration,
  isActiveMinutePolicy,
  textOrDash,
  type LabelValueRow,
} from '@/features/account/amounts/measures'
import type { SandboxStatus } from '@/services/api/records/sandbox'
import { NO_VALUE, twoDigits } from '@/utils/text'
import { ownValue } from '@/utils/values'
import { idleDeadlineOf, isPrewarming, secondsUntil } from './sandboxStatus'

const SandboxStateLabels: Record<string, string> = {
  not_started: '沙箱未启动',
  starting: '沙箱启动中',
  running: '沙箱运行中',
  idle: '沙箱空闲',
  stopping: '沙箱关闭中',
  error: '沙箱异常',
}
const BYTE_UNITS = ['B', 'KiB', 'MiB', 'GiB', 'TiB', 'PiB']
const ROUNDING_RULE = '不足一分钟按一分钟计（向上取整）。'

/**
 * Going back through Number drops a trailing zero, so 2.04 gives 2 and not 2.0.
 */
const oneDecimal = (value: number) => Number(value.toFixed(1))

export function sandboxStateLabel(status: SandboxStatus | null, hasFailed = false): string {
  // A state without an entry in the table still gets a text, so a new server state does not leave
  // the label blank.
  if (status) return ownValue(SandboxStateLabels, status.state) ?? '沙箱状态未知'
  return hasFailed ? '沙箱不可用' : '读取沙箱状态…'
}

function formatSandboxPercent(percent?: number): string {
  return percent === undefined ? NO_VALUE : `${oneDecimal(percent)}%`
}

function formatBinaryBytes(bytes?: number): string {
  if (bytes === undefined) return NO_VALUE
  // Each unit spans ten powers of two: 1536 bytes has a log2 of about 10.58, which gives index 1
  // and "1.5 KiB". The inner max keeps 0 bytes from giving an index of minus infinity, and the
  // outer min keeps huge values at PiB.
  const unit = Math.min(BYTE_UNITS.length - 1, Math.floor(Math.log2(Math.max(1, bytes)) / 10))
  return `${oneDecimal(bytes / 1024 ** unit)} ${BYTE_UNITS[unit]}`
}

function configurationText(size: SandboxStatus['configuration']): string {
  return `${textOrDash(size?.cpu_cores)} 核 / ${formatBinaryBytes(size?.memory_bytes)}`
}

function memoryText(metrics: SandboxStatus['metrics']): string {
  return `${formatBinaryBytes(metrics?.memory_used_bytes)} / ${formatBinaryBytes(metrics?.memory_limit_bytes)}`
}

function storageText(storage: SandboxStatus['storage']): string {
  if (storage?.state === 'calculating') return '计算中…'
  return formatBinaryBytes(storage?.used_bytes) + (storage?.state === 'stale' ? '（已过期）' : '')
}

export function idleCountdownText(status: SandboxStatus | null, serverNow: number): string {
  const deadline = idleDeadlineOf(status)
  if (deadline === undefined) return ''
  const date = new Date(deadline)
  // The hour and minute are in the device's own time zone, while the seconds left are counted from
  // the server's time.
  const clock = `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
  const left = secondsUntil(deadline, serverNow)
  if (left === 0) return `空闲沙箱即将关闭 · ${clock}`
  // Zero parts are left out: 125 seconds give "2 分钟 5 秒", 120 give "2 分钟" and 45 give "45 秒". Zero
  // seconds in total has returned above, so the list is not empty.
  const parts = [left >= 60 && `${Math.floor(left / 60)} 分钟`, left % 60 > 0 && `${left % 60} 秒`]
  return `空闲关闭倒计时 ${parts.filter(Boolean).join(' ')} · ${clock}`
}

export function resourceRows(status: SandboxStatus | null, serverNow: number): LabelValueRow[] {
  const metrics = status?.metrics
  const deadline = idleDeadlineOf(status)
  const rows = [
    { label: '配置', value: configurationText(status?.configuration) },
    { label: 'CPU', value: formatSandboxPercent(metrics?.cpu_percent) },
    { label: '内存', value: `${formatSandboxPercent(metrics?.memory_percent)} · ${memoryText(metrics)}` },
    { label: '存储', value: storageText(status?.storage) },
  ]
  if (deadline !== undefined) rows.push({ label: '预计回收', value: `${secondsUntil(deadline, serverNow)} 秒后` })
  return rows
}

function sandboxBillingRuleText(status: SandboxStatus | null, serverNow: number): string {
  if (!status?.billing) return '当前计费规则暂不可用。'
  const { minute_billing_policy, rate_per_minute, mode, started_at } = status.billing
  const rate = `${textOrDash(rate_per_minute)} 算力/分钟`
  // This policy is tested first because it charges for task time alone, whatever the state or
  // mode; the branches below speak of online time.
  if (isActiveMinutePolicy(minute_billing_policy)) {
    return `仅在正式任务执行期间按实际使用时长计费，预热、排队、历史准备和空闲不计费。按 ${rate}计费，${ROUNDING_RULE}`
  }
  // An idle sandbox without a start time counts as not yet billed, just like one that is
  // prewarming.
  if (isPrewarming(status, serverNow) || (status.state === 'idle' && !started_at)) {
    return '预热和空闲期间不计费；正式任务开始执行后才按实际使用时长计费。'
  }
  if (mode === 'off') return '沙箱在线期间（含空闲）不会收取沙箱费用。'
  return `沙箱在线期间（含空闲）按 ${rate}${mode === 'shadow' ? '记录，不会实际扣费' : '计费'}。${ROUNDING_RULE}`
}

/** The rule, and what it has come to so far. */
export function billingLines(status: SandboxStatus | null, serverNow: number): string[] {
  const lines = [sandboxBillingRuleText(status, serverNow)]
  // The usage line belongs to the active-minute policy; under other rules, or without billing
  // data, the rule stands alone.
  if (!status?.billing || !isActiveMinutePolicy(status.billing.minute_billing_policy)) return lines
  const { active_ms, billed_minutes } = status.billing
  lines.push(`实际使用时长：${formatActiveDuration(active_ms)} · 计费分钟：${textOrDash(billed_minutes)}`)
  if (status.state === 'idle') lines.push('沙箱当前空闲中，空闲时长不计费。')
  return lines
}

/** For the clipboard. */
export function sandboxSummary(status: SandboxStatus, serverNow: number): string {
  return [
    sandboxStateLabel(status),
    `配置：${configurationText(status.configuration)}`,
    `CPU：${formatSandboxPercent(status.metrics?.cpu_percent)}`,
    `内存：${memoryText(status.metrics)}`,
    `工作区存储：${formatBinaryBytes(status.storage?.used_bytes)}`,
    `空闲回收：${textOrDash(status.idle_seconds)} 秒`,
    sandboxBillingRuleText(status, serverNow),
  ].join('\n')
}
