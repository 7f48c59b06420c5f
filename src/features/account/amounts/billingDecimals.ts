/** Amounts are compared and written as the decimal texts they are, never as floating-point numbers. */
import { formatComputeAmount } from '@/features/conversation/amounts/computeAmount'
import { compareDecimals, parseDecimal, type DecimalValue } from '@/features/conversation/amounts/decimals'
import { NO_VALUE } from '@/utils/text'

const MAX_SCALE = 10_000

function parseBillingDecimal(value: unknown): DecimalValue | undefined {
  const decimal = parseDecimal(value)
  return decimal && decimal.scale <= MAX_SCALE ? decimal : undefined
}

/** Below 0, 0 or above 0, as for sorting; undefined unless both are decimal texts. */
export function compareBillingDecimals(first: unknown, second: unknown) {
  return parseBillingDecimal(first) && parseBillingDecimal(second) ? compareDecimals(first, second) : undefined
}

/** "-1,234.5679": at most four decimals, rounded half-up, without a unit. */
export function formatDecimal4(value: unknown): string {
  const match = /^([+-]?)(\d+(?:\.\d*)?)$/.exec(String(value ?? ''))
  if (!match) return NO_VALUE
  const magnitude = formatComputeAmount(match[2], '').trim()
  return match[1] === '-' && magnitude !== '0' ? `-${magnitude}` : magnitude
}
