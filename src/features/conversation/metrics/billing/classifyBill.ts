import type { RunCostRecord } from '@/services/api/records/costs'
import { formatComputeAmount } from '../../amounts/computeAmount'
import { compareDecimals, isNonNegativeDecimal } from '../../amounts/decimals'
import { CHARGED_STATUS, type RunBilling } from './summary'

type Verdict = Pick<
  RunBilling,
  'kind' | 'status' | 'note' | 'amountCompute' | 'settledAmountCompute' | 'estimated' | 'complete'
>

export interface Estimate {
  /** The model's tokens, and what the bill has confirmed for searches and page reads. */
  total: string
  isComplete: boolean
  explanation: string
}

interface Bill {
  amount?: string
  settled?: string
  /** The larger of the two. */
  billed?: string
  state: string
  needsReview: boolean
}

export const validAmount = (value: unknown) => (isNonNegativeDecimal(value) ? value : undefined)
export const isAboveZero = (amount?: string) => compareDecimals(amount, '0') === 1

function larger(a?: string, b?: string): string | undefined {
  return b === undefined || compareDecimals(a, b) === 1 ? a : b
}

function readBill(record: RunCostRecord): Bill {
  const amount = validAmount(record.amount_compute)
  const settled = validAmount(record.settled_amount_compute)
  const state = String(record.billing_state ?? '').toLowerCase()
  const billed = larger(amount, isAboveZero(settled) ? settled : undefined)
  return { amount, settled, billed, state, needsReview: /review|invalid|error|failed|unknown/.test(state) }
}

function unchargedVerdict(mode: 'off' | 'shadow', estimate?: Estimate): Verdict {
  const reason = mode === 'shadow' ? '影子计费' : '计费关闭'
  return {
    kind: 'estimated',
    status: '试算 · 未扣费',
    note: `${reason}，不会实际扣费。${estimate?.explanation ?? '用量或价格不完整，无法试算。'}`,
    amountCompute: estimate?.total,
    settledAmountCompute: '0',
    estimated: true,
    complete: estimate?.isComplete ?? false,
  }
}

function closedVerdict({ amount, settled, billed, state, needsReview }: Bill): Verdict {
  const final = { amountCompute: amount, settledAmountCompute: settled, estimated: false, complete: true }
  if (needsReview) {
    const note = '算力记录需要复核，暂不视为已完成扣款。'
    return { ...final, kind: 'review', status: '待复核', note, amountCompute: billed, complete: false }
  }
  if (!isAboveZero(amount) || state === 'no_charge' || state === 'waived') {
    return { ...final, kind: 'waived', status: '免收', note: '本轮实际算力为零。', amountCompute: '0' }
  }
  if (isAboveZero(settled) && compareDecimals(settled, amount) === -1) {
    const note = `已扣 ${formatComputeAmount(settled)}，总费用 ${formatComputeAmount(amount)}。`
    return { ...final, kind: 'partial', status: '部分扣款', note }
  }
  if (isAboveZero(settled) || state === 'settled')
    return { ...final, kind: 'charged', status: CHARGED_STATUS, note: '' }
  return { ...final, kind: 'pending', status: '待结算', note: '账单算力已确定，等待结算。' }
}

function openVerdict({ settled, billed, needsReview }: Bill, estimate?: Estimate): Verdict {
  const open = {
    amountCompute: larger(billed, estimate?.total),
    settledAmountCompute: settled,
    estimated: estimate !== undefined,
    complete: estimate?.isComplete ?? false,
  }
  const charged = isAboveZero(settled) ? `已扣 ${formatComputeAmount(settled)}。` : ''
  if (needsReview) {
    const note = charged + (estimate?.explanation ?? '账单尚不完整，且缺少可用的试算价格、换算比例或用量。')
    return { ...open, kind: 'review', status: '待复核', note, complete: false }
  }
  if (charged) {
    const note = `目前${charged}${estimate?.explanation ?? '账单仍在更新。'}`
    return { ...open, kind: 'partial', status: '部分扣款 · 待结算', note }
  }
  if (estimate) return { ...open, kind: 'estimated', status: '估算 · 待结算', note: estimate.explanation }
  const note = '账单尚不完整，且缺少完整用量、历史展示价格或算力换算比例。'
  return { ...open, kind: 'review', status: '待复核', note }
}

export function classifyBill(record: RunCostRecord, estimate?: Estimate): Verdict {
  const mode = record.billing_mode
  if (mode === 'off' || mode === 'shadow') return unchargedVerdict(mode, estimate)
  const bill = readBill(record)
  const isClosed = record.billing_complete === true && bill.amount !== undefined
  return isClosed ? closedVerdict(bill) : openVerdict(bill, estimate)
}

export function unavailableVerdict(status: string, note: string): Verdict {
  return { kind: 'unavailable', status, note, estimated: false, complete: false }
}
