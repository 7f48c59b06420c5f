/** The card of a bill: what it is for, what it costs and how far it has been settled. */
import { formatComputeAmount } from '@/features/conversation/amounts/computeAmount'
import type { BillingEntry } from '@/services/api/records/billing'
import { NO_VALUE } from '@/utils/text'
import { compareBillingDecimals } from './billingDecimals'
import { formatActiveDuration, formatBillingTime, formatGibibytes } from './measures'
import { conversationLines, sandboxTime, timeLine } from './usageLines'

interface BillingEntrySummary {
  title: string
  lines: string[]
  charge: string
  /** Empty for a bill that has simply been paid. */
  status: string
  time: string
}

type Settlement = Pick<BillingEntrySummary, 'charge' | 'status'>

/**
 * Either field is enough to make it a sandbox bill.
 */
export const isSandboxBill = (bill: BillingEntry) => bill.kind === 'sandbox' || bill.category === 'sandbox'
export const isResearchBill = ({ category }: BillingEntry) =>
  category === 'factor_backtest' || category === 'strategy_backtest'
export const isTuningBill = ({ kind }: BillingEntry) =>
  kind === 'factor_parameter_tuning' || kind === 'strategy_parameter_tuning'

/**
 * A number becomes text first, so 1.25 is written as an amount. Null and undefined are passed on
 * as they are.
 */
const money = (amount: unknown) => formatComputeAmount(typeof amount === 'number' ? String(amount) : amount)
/**
 * What cannot be read as a decimal text compares as undefined and so does not count as positive.
 */
const isPositive = (amount: unknown) => compareBillingDecimals(amount, '0') === 1
/**
 * True only strictly between nothing and the whole: "0.2" of "0.5" is a part, "0" and "0.50" are
 * not.
 */
const isPartOf = (paid: unknown, due: unknown) => isPositive(paid) && compareBillingDecimals(paid, due) === -1

/**
 * The order decides. A tuning bill can also carry a backtest category, so its kind is asked first;
 * otherwise it would be named after the single run.
 */
export function billingRunTitle(bill: BillingEntry): string {
  if (bill.kind === 'factor_parameter_tuning') return '因子参数调优'
  if (bill.kind === 'strategy_parameter_tuning') return '策略参数调优'
  if (bill.purpose === 'conversion_verify') return '公式转换验证'
  if (isSandboxBill(bill)) return '沙箱运行'
  if (bill.category === 'factor_backtest') return '因子分析'
  return bill.category === 'strategy_backtest' ? '策略回测' : '对话运行'
}

/**
 * Tuning and conversion checks keep their bare name, while the others say that they are a charge.
 * A sandbox is recognised before the purpose here, the other way round than in `billingRunTitle`.
 */
function titleOf(bill: BillingEntry): string {
  if (isTuningBill(bill)) return billingRunTitle(bill)
  if (isSandboxBill(bill)) return '沙箱运行扣费'
  if (bill.purpose === 'conversion_verify') return billingRunTitle(bill)
  return isResearchBill(bill) ? `${billingRunTitle(bill)}运行扣费` : '会话运行扣费'
}

export const runtimeText = (bill: BillingEntry) => formatActiveDuration(bill.runtime_ms ?? bill.online_ms)
/**
 * Only an explicit false adds the mark; a bill that does not report completeness is shown without
 * it.
 */
export const incompleteMark = (bill: BillingEntry) => (bill.usage_complete === false ? '（观测不完整）' : '')

/**
 * Tuning batches tell how many candidates are settled and leave out memory, which is told for
 * single runs.
 */
function researchLines(bill: BillingEntry): string[] {
  const time = (label: string) => timeLine({ label, value: runtimeText(bill) }, bill.billed_minutes)
  if (isTuningBill(bill)) {
    return [`候选：${bill.completed_child_count ?? 0} / ${bill.child_count ?? NO_VALUE} 组已结算`, time('总运行时长')]
  }
  const memory = bill.peak_rss_bytes == null ? '未记录' : formatGibibytes(bill.peak_rss_bytes, 1)
  return [time('运行时长'), `内存峰值：${memory}${incompleteMark(bill)}`]
}

/**
 * Chosen by category, so a tuning bill gets its candidate line only if it also has a backtest
 * category.
 */
function linesOf(bill: BillingEntry): string[] {
  if (isResearchBill(bill)) return researchLines(bill)
  return isSandboxBill(bill) ? [timeLine(sandboxTime(bill), bill.billed_minutes)] : conversationLines(bill, money)
}

/** Of a bill that is settled, or of a sandbox that has stopped. */
function finalSettlement(bill: BillingEntry): Settlement {
  // Undefined and null differ here. A bill without the field counts as paid in full, so "0.5" due
  // shows "0.5" charged. Null means that the sum is unknown, and so does a missing field on a
  // sandbox bill.
  const isPaidInFull = bill.settled_amount === undefined && !isSandboxBill(bill)
  const paid = isPaidInFull ? bill.amount : bill.settled_amount
  const charge = `本次扣费：${money(paid)}`
  if (paid == null) return { charge, status: '扣费信息未知' }
  // Only a settled bill can be called partial. A stopped sandbox with "0.3" paid of "0.5" gets an
  // empty status.
  const isPartial = bill.state === 'settled' && isPartOf(paid, bill.amount)
  return { charge, status: isPartial ? `部分扣费，应扣 ${money(bill.amount)}` : '' }
}

function waitingStatus(state = ''): string | undefined {
  if (['pending', 'collecting', 'processing'].includes(state)) return '待结算'
  return state === 'needs_review' ? '待复核' : undefined
}

function sandboxStatus(state?: string): string | undefined {
  if (state === 'active') return '计费中'
  return state === 'closing' ? '对账中' : undefined
}

/**
 * Goes from the strongest statement to the weakest. The mode comes first, so a settled bill in
 * shadow mode still reads as a trial; then bills free of charge, then final ones, and last those
 * still under way.
 */
function settlementOf(bill: BillingEntry): Settlement {
  const { state, amount, settled_amount } = bill
  const due = money(amount)
  if (bill.mode === 'off' || bill.mode === 'shadow') return { charge: `试算：${due}`, status: '未扣费' }
  if (state === 'no_charge' || state === 'released') return { charge: `本次扣费：${money('0')}`, status: '未扣费' }
  if (state === 'settled' || (state === 'stopped' && isSandboxBill(bill))) return finalSettlement(bill)

  // Something was taken before the end. With "0.2" of "0.5" the open rest is told; once the whole
  // is paid, the waiting state is told instead.
  if (isPositive(settled_amount)) {
    const status = isPartOf(settled_amount, amount) ? `部分扣费，应扣 ${due}` : waitingStatus(state)
    return { charge: `已扣：${money(settled_amount)}`, status: status ?? '状态待确认' }
  }
  // The sandbox states mean something only on a sandbox bill. Any other bill that is "active"
  // falls through to the unconfirmed status.
  const status = waitingStatus(state) ?? (isSandboxBill(bill) ? sandboxStatus(state) : undefined)
  if (status) return { charge: `预计扣费：${due}`, status }
  // Without an amount there is no estimate to show, so the charge itself is told as unconfirmed.
  return { charge: amount == null ? '扣费信息待确认' : `预计扣费：${due}`, status: '状态待确认' }
}

export function summarizeBillingEntry(bill: BillingEntry): BillingEntrySummary {
  return { title: titleOf(bill), lines: linesOf(bill), ...settlementOf(bill), time: formatBillingTime(bill.created_at) }
}
