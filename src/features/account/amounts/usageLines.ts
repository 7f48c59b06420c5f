/** What was used, in the words that bills and their notifications share. */
import { formatTokenCount } from '@/features/conversation/amounts/counts'
import type { ConversationUse, SandboxUse } from '@/services/api/records/billing'
import type { ModelUsage } from '@/services/api/records/runs'
import { NO_VALUE } from '@/utils/text'
import { asCount } from '@/utils/values'
import { compareBillingDecimals } from './billingDecimals'
import { formatActiveDuration, isActiveMinutePolicy, textOrDash, type LabelValueRow } from './measures'

/** The card of a bill shows an amount that came as a JSON number; every other place shows a dash for it. */
type FormatMoney = (amount: unknown) => string

export const countText = (value: unknown) => textOrDash(asCount(value))
export const tokenText = (value: unknown) => formatTokenCount(asCount(value))
export const modelLabel = (use: ConversationUse) => use.model_name || use.model_id || NO_VALUE

/** Undefined unless all three kinds of input were counted. */
export function totalInputTokens(usage?: ModelUsage | null): number | undefined {
  const parts = [usage?.input, usage?.cacheRead, usage?.cacheWrite]
  return asCount(parts.reduce<number>((sum, part) => sum + (asCount(part) ?? NaN), 0))
}

function isUnused(count: unknown, amount: unknown): boolean {
  return count === 0 && compareBillingDecimals(amount, '0') === 0
}

/** Older bills know nothing of reading web pages, and have neither field. */
export function tellsOfFetches({ fetch_count, fetch_amount }: ConversationUse): boolean {
  return (fetch_count !== undefined || fetch_amount !== undefined) && !isUnused(fetch_count, fetch_amount)
}

export function conversationLines(use: ConversationUse, money: FormatMoney): string[] {
  const tokens = `输入 ${tokenText(totalInputTokens(use.usage))} · 输出 ${tokenText(use.usage?.output)}`
  const lines = [
    `模型：${modelLabel(use)} · ${countText(use.request_count)} 轮`,
    `模型消耗：${tokens} · ${money(use.model_amount)}`,
  ]
  if (!isUnused(use.search_count, use.search_amount)) {
    lines.push(`联网搜索：${countText(use.search_count)} 次 · ${money(use.search_amount)}`)
  }
  if (tellsOfFetches(use)) lines.push(`网页读取：${countText(use.fetch_count)} 次 · ${money(use.fetch_amount)}`)
  return lines
}

export function sandboxTime(use: SandboxUse): LabelValueRow {
  return isActiveMinutePolicy(use.minute_billing_policy)
    ? { label: '实际使用时长', value: formatActiveDuration(use.active_ms) }
    : { label: '在线时长', value: formatActiveDuration(use.online_ms) }
}

export function timeLine({ label, value }: LabelValueRow, billedMinutes: unknown): string {
  return `${label}：${value} · 计费 ${textOrDash(billedMinutes)} 分钟`
}
