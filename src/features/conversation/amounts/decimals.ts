/**
 * Exact arithmetic on the decimal texts in which amounts travel. Nothing here throws: what is no decimal text, a JSON
 * number included, gives no value. `BigInt` is called only inside functions, so that a phone without it still starts.
 */
import { isCount } from '@/utils/values'

/** `coefficient` × 10^−`scale`. Equal numbers may differ in scale, so never compare the fields. */
export interface DecimalValue {
  coefficient: bigint
  scale: number
}

const MAX_EXPONENT = 10_000
const DecimalText = /^([+-]?)(\d+)(?:\.(\d*))?(?:[eE]([+-]?\d+))?$/

export function powerOfTen(exponent: number): bigint {
  return BigInt(`1${'0'.repeat(exponent)}`)
}

export function parseDecimal(value: unknown): DecimalValue | undefined {
  const match = typeof value === 'string' ? DecimalText.exec(value.trim()) : null
  if (!match) return undefined

  const [, sign, whole, fraction = '', writtenExponent = '0'] = match
  const exponent = Number(writtenExponent)
  if (Math.abs(exponent) > MAX_EXPONENT) return undefined

  const scale = fraction.length - exponent
  const magnitude = BigInt(whole + fraction + '0'.repeat(Math.max(0, -scale)))
  return { coefficient: sign === '-' ? -magnitude : magnitude, scale: Math.max(0, scale) }
}

function parseNonNegative(value: unknown): DecimalValue | undefined {
  const decimal = parseDecimal(value)
  return decimal && decimal.coefficient >= 0 ? decimal : undefined
}

function coefficientAt(scale: number, decimal: DecimalValue): bigint {
  return decimal.coefficient * powerOfTen(scale - decimal.scale)
}

/** The shortest text without an exponent. */
export function decimalToText({ coefficient, scale }: DecimalValue): string {
  const isNegative = coefficient < 0
  const digits = String(isNegative ? -coefficient : coefficient).padStart(scale + 1, '0')
  const point = digits.length - scale
  let end = digits.length
  while (end > point && digits[end - 1] === '0') end--
  return (isNegative ? '-' : '') + digits.slice(0, point) + (end > point ? `.${digits.slice(point, end)}` : '')
}

export function isNonNegativeDecimal(value: unknown): value is string {
  return parseNonNegative(value) !== undefined
}

/** No value when a term is missing. */
export function addDecimalValues(terms: readonly (DecimalValue | undefined)[]): DecimalValue | undefined {
  let sum: DecimalValue = { coefficient: BigInt(0), scale: 0 }
  for (const term of terms) {
    if (!term) return undefined
    const scale = Math.max(sum.scale, term.scale)
    sum = { coefficient: coefficientAt(scale, sum) + coefficientAt(scale, term), scale }
  }
  return sum
}

/** No value when an item is invalid or negative. */
export function sumDecimals(values: readonly unknown[]): string | undefined {
  const sum = addDecimalValues(values.map(parseNonNegative))
  return sum && decimalToText(sum)
}

export function compareDecimals(a: unknown, b: unknown): -1 | 0 | 1 | undefined {
  const left = parseDecimal(a)
  const right = parseDecimal(b)
  if (!left || !right) return undefined

  const scale = Math.max(left.scale, right.scale)
  const difference = coefficientAt(scale, left) - coefficientAt(scale, right)
  if (difference < 0) return -1
  return difference > 0 ? 1 : 0
}

/** No value when a factor is invalid or negative. */
export function multiplyDecimals(a: unknown, b: unknown): string | undefined {
  const left = parseNonNegative(a)
  const right = parseNonNegative(b)
  if (!left || !right) return undefined
  return decimalToText({ coefficient: left.coefficient * right.coefficient, scale: left.scale + right.scale })
}

/** Not a text, so that several products can be added before one division. */
export function scaleDecimalByCount(value: unknown, count: unknown): DecimalValue | undefined {
  const decimal = parseNonNegative(value)
  if (!decimal || !isCount(count)) return undefined
  return { coefficient: decimal.coefficient * BigInt(count), scale: decimal.scale }
}
