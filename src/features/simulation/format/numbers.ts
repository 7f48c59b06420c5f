/** Reading and writing figures. A formatter takes numbers only, and shows anything else as "—". */
import {
  fixedPointText,
  formatFixedPercent,
  MAX_DECIMALS,
  PRICE_DECIMALS,
} from '@/features/research/results/format/numberText'
import { groupThousands, NO_VALUE } from '@/utils/text'
import { clamp, isFiniteNumber, toNumberOrNull, type UnknownRecord } from '@/utils/values'

export type SignTone = 'positive' | 'negative'

/** Goes on to the next key after anything that is no figure. */
export function firstFiniteField(record: UnknownRecord, ...keys: string[]): number | null {
  // Every key is read before the search starts. A 0 is a figure and ends the search, and `??`
  // keeps it where `||` would turn it into null.
  return keys.map(key => toNumberOrNull(record[key])).find(isFiniteNumber) ?? null
}

/**
 * Numeric texts count here. Zero has no tone, and neither has anything that is no figure.
 */
export function signTone(value: unknown): SignTone | undefined {
  const number = toNumberOrNull(value)
  if (!number) return undefined
  return number > 0 ? 'positive' : 'negative'
}

/**
 * Rounding comes first, so the separators go into the final digits.
 */
function formatGroupedNumber(value: number, fewestDecimals: number, mostDecimals: number): string {
  return groupThousands(fixedPointText(value, fewestDecimals, mostDecimals))
}

/**
 * With no fewest decimals, trailing zeros go: 1234.5 gives "1,234.5". A numeric text such as '12'
 * gives the dash.
 */
export function formatTrimmedNumber(value: unknown, mostDecimals = 4): string {
  return isFiniteNumber(value) ? formatGroupedNumber(value, 0, clamp(mostDecimals, 0, MAX_DECIMALS)) : NO_VALUE
}

export function formatFixedNumber(value: unknown, decimals = 2): string {
  // One count is both the fewest and the most, which pads with zeros: 1.5 gives "1.50".
  const count = clamp(decimals, 0, MAX_DECIMALS)
  return isFiniteNumber(value) ? formatGroupedNumber(value, count, count) : NO_VALUE
}

/**
 * Takes a fraction, so 0.5 gives "50.00%".
 */
export function formatPercent(ratio: unknown, decimals = 2): string {
  return isFiniteNumber(ratio) ? formatFixedPercent(ratio, decimals) : NO_VALUE
}

/**
 * For raw fields: the text '0.5' gives "50.00%" here, but a dash from formatPercent.
 */
export function formatPercentOrDash(value: unknown): string {
  return formatPercent(toNumberOrNull(value))
}

export function formatYuan(value: unknown): string {
  return isFiniteNumber(value) ? `¥ ${formatFixedNumber(value)}` : NO_VALUE
}

export function formatPrice(value: unknown): string {
  return isFiniteNumber(value) ? `¥ ${formatGroupedNumber(value, 2, PRICE_DECIMALS)}` : NO_VALUE
}
