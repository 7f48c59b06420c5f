/** Reading and writing figures. A formatter takes numbers only, and shows anything else as "—". */
import { groupThousands, NO_VALUE } from '@/features/research/results/numberText'
import { clamp, isFiniteNumber, type UnknownRecord } from '@/utils/values'

export type SignTone = 'positive' | 'negative'

const MAX_DECIMALS = 20

export function toFiniteNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value !== '' ? Number(value) : value
  return isFiniteNumber(number) ? number : null
}

/** Goes on to the next key after anything that is no figure. */
export function firstFiniteField(record: UnknownRecord, ...keys: string[]): number | null {
  return keys.map(key => toFiniteNumber(record[key])).find(isFiniteNumber) ?? null
}

export function signTone(value: unknown): SignTone | undefined {
  const number = toFiniteNumber(value)
  if (!number) return undefined
  return number > 0 ? 'positive' : 'negative'
}

function fixedPointText(magnitude: number, decimals: number): string {
  const [digits, exponent] = magnitude.toFixed(decimals).split('e')
  if (!exponent) return digits
  // From 1e21 on, `toFixed` writes an exponent.
  return `${digits.replace('.', '').padEnd(Number(exponent) + 1, '0')}.${'0'.repeat(decimals)}`
}

/** Rounds the value as it is stored. A small loss stays a loss: "-0.00". */
function formatGroupedNumber(value: number, leastDecimals: number, mostDecimals: number): string {
  const [whole, fraction = ''] = fixedPointText(Math.abs(value), mostDecimals).split('.')
  const decimals = fraction.replace(/0+$/, '').padEnd(leastDecimals, '0')
  const sign = value < 0 || Object.is(value, -0) ? '-' : ''
  return sign + groupThousands(whole) + (decimals && `.${decimals}`)
}

export function formatTrimmedNumber(value: unknown, mostDecimals = 4): string {
  return isFiniteNumber(value) ? formatGroupedNumber(value, 0, clamp(mostDecimals, 0, MAX_DECIMALS)) : NO_VALUE
}

export function formatFixedNumber(value: unknown, decimals = 2): string {
  const count = clamp(decimals, 0, MAX_DECIMALS)
  return isFiniteNumber(value) ? formatGroupedNumber(value, count, count) : NO_VALUE
}

export function formatPercent(ratio: unknown, decimals = 2): string {
  return isFiniteNumber(ratio) && isFiniteNumber(ratio * 100) ? `${(ratio * 100).toFixed(decimals)}%` : NO_VALUE
}

export function formatPercentOrDash(value: unknown): string {
  return formatPercent(toFiniteNumber(value))
}

export function formatYuan(value: unknown): string {
  return isFiniteNumber(value) ? `¥ ${formatFixedNumber(value)}` : NO_VALUE
}
