/** Everything that the gateway reports about one bill, as rows and lines. */
import { formatComputeAmount } from '@/features/conversation/amounts/computeAmount'
import type { BillingEntry, BillingRequestItem } from '@/services/api/records/billing'
import { NO_VALUE } from '@/utils/text'
import { asCount, ownValue, recordsIn } from '@/utils/values'
import { incompleteMark, isTuningBill, runtimeText, summarizeBillingEntry } from '../amounts/billSummary'
import { formatGibibytes, stateLabel, textOrDash, type LabelValueRow } from '../amounts/measures'
import { countText, sandboxTime, tellsOfFetches, tokenText, totalInputTokens } from '../amounts/usageLines'

interface BillingRequestRow {
  title: string
  /** Ends with the reason, where the request was free of charge. */
  summary: string
}

interface TuningChild {
  key: string
  name: string
  outcome: string
  rows: LabelValueRow[]
  notes: string[]
}

/**
 * Exported because it is more than a child's note: the wording can be shared with other views of a
 * run.
 */
export const INCOMPLETE_NOTE = '运行异常退出，运行时长或资源峰值可能不完整。'

const WaiverReasonLabels: Record<string, string> = {
  usage_missing_waived: '请求中断，用量不完整，本次免收',
  search_failed_waived: '搜索失败，本次免收',
  fetch_failed_waived: '网页读取失败，本次免收',
}

const FailureCategoryLabels: Record<string, string> = {
  platform: '平台故障',
  billing: '计费授权失败',
  cancelled: '用户取消',
}

const WebToolTitles: Record<string, string> = {
  search: '联网搜索',
  fetch: '网页读取',
  web_fetch: '网页读取',
  mirt_web_fetch: '网页读取',
}

const money = (amount: unknown) => formatComputeAmount(amount)
const timesAndMoney = (count: unknown, amount: unknown) => `${countText(count)} 次 · ${money(amount)}`

/**
 * An unreadable size is told in words instead of a dash, as on the card of the bill.
 */
function memoryText(bytes: unknown): string {
  const count = asCount(bytes)
  return count === undefined ? '未记录' : formatGibibytes(count, 1)
}

/** Leaves out the rows whose value is false. */
function rowsOf(...rows: [label: string, value: string | false][]): LabelValueRow[] {
  // Only false drops a row; an empty text would still be shown. Callers can therefore write
  // `condition && text`, provided that the condition is a real boolean.
  return rows.flatMap(([label, value]) => (value === false ? [] : [{ label, value }]))
}

/**
 * False means no failure, which makes `rowsOf` drop the row. A failure caused by the user is
 * worded by the bill's category, and one without a label takes the caller's `otherwise`.
 */
function failureLabel({ failure_category, category }: BillingEntry, otherwise: string): string | false {
  if (!failure_category) return false
  if (failure_category === 'user') return category === 'factor_backtest' ? '因子运行错误' : '策略运行错误'
  return ownValue(FailureCategoryLabels, failure_category) ?? otherwise
}

/**
 * Serves both a batch and a single run. `isBatch` switches labels and also removes rows:
 * candidates are told only for a batch, memory only for a single run. Amounts that are null or
 * undefined lose their row, but a zero keeps it.
 */
function tuningChildRows(bill: BillingEntry, unlistedFailure: string): LabelValueRow[] {
  const isBatch = isTuningBill(bill)
  // The reported count wins over the length of the list, and a reported 0 is kept.
  const childCount = bill.child_count ?? bill.children?.length ?? NO_VALUE
  return rowsOf(
    ['候选子任务', isBatch && `${bill.completed_child_count ?? 0} / ${childCount} 已结算`],
    [isBatch ? '总运行时长' : '实际运行时长', runtimeText(bill)],
    ['计费分钟', textOrDash(bill.billed_minutes)],
    ['内存峰值', !isBatch && memoryText(bill.peak_rss_bytes) + incompleteMark(bill)],
    ['应扣算力', bill.amount != null && money(bill.amount)],
    [isBatch ? '实际净扣费' : '实际扣费', bill.settled_amount != null && money(bill.settled_amount)],
    ['已退算力', bill.refunded_amount != null && money(bill.refunded_amount)],
    ['计费标准', bill.rate_per_minute != null && `${money(bill.rate_per_minute)} / 分钟`],
    ['结束原因', failureLabel(bill, unlistedFailure)],
  )
}

/**
 * For the bill itself an unlisted failure is told in general terms, while `tuningChildren` passes
 * the label for a cancelled run.
 */
export const researchRows = (bill: BillingEntry) => tuningChildRows(bill, '任务未正常完成')

/**
 * Lists the transactions in the tail but takes the total from `transaction_count`, so the total
 * can be higher than the number listed. Any type other than "refund" reads as a charge.
 */
function walletLine({ transactions_tail, transaction_count }: BillingEntry): string {
  const transactions = recordsIn(transactions_tail).map(
    ({ type, minute, transaction_id }) =>
      `${type === 'refund' ? '退款' : '扣款'} ${textOrDash(minute)} 分钟 ${textOrDash(transaction_id)}`,
  )
  return `钱包流水：${transactions.join('；')}（共 ${transaction_count} 笔）`
}

/**
 * Each child is a bill of its own and goes through the same summary and rows as its parent. The
 * position in the list stands in for a missing id or index; indexes start at 0, so 4 is named 候选
 * 5. Notes that do not apply are empty texts, removed at the end.
 */
export function tuningChildren(bill: BillingEntry): TuningChild[] {
  return recordsIn(bill.children).map((child, position) => ({
    key: String(child.id ?? position),
    name: child.tuning_phase === 'validation' ? '样本外验证' : `候选 ${(child.candidate_index ?? position) + 1}`,
    outcome: `${summarizeBillingEntry(child).charge} · ${stateLabel(child.state)}`,
    rows: tuningChildRows(child, FailureCategoryLabels.cancelled),
    notes: [
      child.usage_complete === false ? INCOMPLETE_NOTE : '',
      child.run_id ? `子运行：${child.run_id}` : '',
      child.transaction_count ? walletLine(child) : '',
    ].filter(Boolean),
  }))
}

export function sandboxRows(bill: BillingEntry): LabelValueRow[] {
  // The empty object lets a bill without a configuration through; both parts then say that nothing
  // was recorded.
  const { cpu_cores, memory_bytes } = bill.sandbox_configuration ?? {}
  return [
    { label: '沙箱配置', value: `${cpu_cores == null ? '未记录' : `${cpu_cores} 核`} · ${memoryText(memory_bytes)}` },
    sandboxTime(bill),
    { label: '计费分钟', value: textOrDash(bill.billed_minutes) },
  ]
}

/**
 * The search row stays even at zero, while the fetch row is left to `tellsOfFetches`, which hides
 * it when the fields are missing or both are zero.
 */
export function conversationRows(bill: BillingEntry): LabelValueRow[] {
  const { usage, display } = bill
  // Gives false for a missing or empty price so that the row disappears. A price of "0" is a
  // non-empty text and is shown.
  const unitPrice = (price?: string) => price != null && price !== '' && `¥${price} / 次`
  return rowsOf(
    ['输入（含缓存）', tokenText(totalInputTokens(usage))],
    ['非缓存输入', tokenText(usage?.input)],
    ['缓存读取', tokenText(usage?.cacheRead)],
    ['缓存写入', tokenText(usage?.cacheWrite)],
    ['输出', tokenText(usage?.output)],
    ['模型消耗', money(bill.model_amount)],
    ['联网搜索', timesAndMoney(bill.search_count, bill.search_amount)],
    ['网页读取', tellsOfFetches(bill) && timesAndMoney(bill.fetch_count, bill.fetch_amount)],
    ['联网搜索单价', unitPrice(display?.web_search_unit_cny)],
    ['网页读取单价', unitPrice(display?.web_fetch_unit_cny)],
  )
}

/**
 * The total needs all three input counts: 1,000 + 3,000 + 500 give 0.45 万. If one is missing the
 * total is unknown, but the counts that did arrive are still listed.
 */
function modelCallSummary({ usage, compute }: BillingRequestItem): string {
  const inputs = `非缓存 ${tokenText(usage?.input)} · 缓存读取 ${tokenText(usage?.cacheRead)} · 缓存写入 ${tokenText(usage?.cacheWrite)}`
  return `输入 ${tokenText(totalInputTokens(usage))}（${inputs}） · 输出 ${tokenText(usage?.output)} · ${money(compute)}`
}

/**
 * A known reason explains more than the state, so it is tried first. An unknown reason falls back
 * to the state, and a request that was charged gives an empty text.
 */
function waiverOf({ reason = '', state }: BillingRequestItem): string {
  return ownValue(WaiverReasonLabels, reason) ?? (state === 'waived' || state === 'released' ? '本次免收' : '')
}

export function requestRows(bill: BillingEntry): BillingRequestRow[] {
  // Counts model calls only: the increment sits behind `??` and runs just when the item is no web
  // tool. A search between two model calls leaves them numbered 1 and 2, in the order of the list.
  let modelCalls = 0
  return recordsIn(bill.request_items).map(item => {
    // A kind that is missing or not in the table is treated as a model call, for the title as well
    // as the cost.
    const tool = ownValue(WebToolTitles, item.kind ?? '')
    const cost = tool ? timesAndMoney(item.quantity, item.compute) : modelCallSummary(item)
    return {
      title: tool ?? `第 ${++modelCalls} 轮模型调用`,
      summary: [cost, waiverOf(item)].filter(Boolean).join(' · '),
    }
  })
}
