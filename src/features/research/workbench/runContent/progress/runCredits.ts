import { formatComputeAmount } from '@/features/conversation/amounts/computeAmount'
import {
  addDecimalValues,
  decimalToText,
  parseDecimal,
  type DecimalValue,
} from '@/features/conversation/amounts/decimals'
import type { UnknownRecord } from '@/utils/values'
import { trimmedText } from '../../../results/format/looseValues'
import { isActiveRunStatus } from '../../../results/runStatus'

interface CreditSummary {
  value: string
  note?: string
}

const FreeBillingStatuses = ['free', 'not_charged', 'no_charge']
export const SettledBillingStatuses = ['settled', 'refunded', ...FreeBillingStatuses]
const PendingBillingStatuses = [
  'pending',
  'active',
  'exhausting',
  'settling',
  'processing',
  'authorizing',
  'collecting',
]
const MAX_SCALE = 10_000

export function parseUnsignedDecimal(value: unknown): DecimalValue | null {
  const text = typeof value === 'number' ? String(value) : trimmedText(value)
  const decimal = text.startsWith('-') ? undefined : parseDecimal(text)
  return decimal && decimal.scale <= MAX_SCALE ? decimal : null
}

function netCredits(run: UnknownRecord): string | null {
  const [charged, refunded] = [run.charged_credits, run.refunded_credits].map(parseUnsignedDecimal)
  const net = charged && refunded && addDecimalValues([charged, { ...refunded, coefficient: -refunded.coefficient }])
  return net && net.coefficient >= 0 ? decimalToText(net) : null
}

function settlementNote(run: UnknownRecord, status: string): string | undefined {
  if (status === 'needs_review') return '未结算 · 待复核'
  if (SettledBillingStatuses.includes(status)) return undefined
  const willBeCharged = run.billing_mode === 'enforced' && isActiveRunStatus(run.status)
  return PendingBillingStatuses.includes(status) || willBeCharged ? '未结算' : '结算状态未知'
}

export function runCreditSummary(run: UnknownRecord): CreditSummary {
  const status = trimmedText(run.billing_status).toLowerCase()
  const nothing = formatComputeAmount('0')
  if (run.billing_mode === 'off') return { value: nothing, note: '计费关闭' }
  if (run.billing_mode === 'shadow' || status === 'shadow') return { value: nothing, note: '影子计费，不扣费' }

  const value = FreeBillingStatuses.includes(status) ? nothing : formatComputeAmount(netCredits(run))
  return { value, note: settlementNote(run, status) }
}
