import { groupThousands, NO_VALUE } from '@/utils/text'
import { DECIMAL_NUMERAL, toNumberOrNull } from '@/utils/values'
import { isFilled, valueText } from './looseValues'

const DEFAULT_DECIMALS = 4
export const MAX_DECIMALS = 20
/**
 * A price keeps the decimals it came with, up to these: funds trade in steps of 0.001 yuan and bond futures in steps of
 * 0.005, and an average of two such prices has one decimal more.
 */
export const PRICE_DECIMALS = 4
/** From here on `toFixed` writes an exponent. */
const FIXED_POINT_LIMIT = 1e21
const GROUPED_NUMERAL = /^[+-]?\d{1,3}(?:,\d{3})+(?:\.\d*)?(?:e[+-]?\d+)?$/i

export interface NumberTextOptions {
  /** The value is a ratio, to be shown as a percentage. A text that ends in "%" is one already. */
  percent?: boolean
  /** Exactly so many decimals; without it, at most four. */
  fractionDigits?: number
  /** Keeps the minus of a value that rounds to zero. */
  preserveNegativeSign?: boolean
}

/** Adds one to a row of digits. Written out because older iPhones have no `BigInt`. */
function increment(digits: string): string {
  const nines = digits.length - digits.replace(/9+$/, '').length
  const head = digits.slice(0, digits.length - nines)
  return head.slice(0, -1) + (Number(head.slice(-1)) + 1) + '0'.repeat(nines)
}

/** Rounds half up on the digits that the number prints with, so 1.005 gives 1.01 where `toFixed` gives 1.00. */
export function roundedMagnitude(number: number, decimals: number): string {
  const [mantissa, exponent = '0'] = String(Math.abs(number)).split('e')
  const [whole, fraction = ''] = mantissa.split('.')
  const digits = whole + fraction
  const keptCount = whole.length + Number(exponent) + decimals

  const kept = keptCount > 0 ? digits.padEnd(keptCount, '0').slice(0, keptCount) : ''
  const rounded = (digits.charAt(keptCount) >= '5' ? increment(kept) : kept).padStart(decimals + 1, '0')
  return decimals === 0 ? rounded : `${rounded.slice(0, -decimals)}.${rounded.slice(-decimals)}`
}

export function withoutTrailingZeros(numeral: string): string {
  return numeral.includes('.') ? numeral.replace(/\.?0*$/, '') : numeral
}

function isDecimalCount(count: number | undefined): count is number {
  return count !== undefined && Number.isInteger(count) && count >= 0 && count <= MAX_DECIMALS
}

/** A value that needs no rounding, or is no numeral at all, is shown exactly as it came. Never adds separators. */
export function formatNumberText(value: unknown, options: NumberTextOptions = {}): string {
  if (!isFilled(value) || (typeof value === 'number' && !Number.isFinite(value))) return NO_VALUE
  const ownText = valueText(value)
  const isPercentage = ownText.trim().endsWith('%')
  const written = ownText.trim().replace(/\s*%$/, '')
  const numeral = GROUPED_NUMERAL.test(written) ? written.replace(/,/g, '') : written
  if (!DECIMAL_NUMERAL.test(numeral)) return ownText

  const decimals = isDecimalCount(options.fractionDigits) ? options.fractionDigits : undefined
  const isScaled = options.percent === true && !isPercentage
  // A negative zero prints as "0", which would lose its sign.
  const number = (typeof value === 'number' ? value : Number(numeral)) * (isScaled ? 100 : 1)
  const needsRounding = decimals !== undefined || isScaled || /\.\d{5}|e/i.test(numeral)
  if (!needsRounding || !Number.isFinite(number)) return ownText

  const magnitude = roundedMagnitude(number, decimals ?? DEFAULT_DECIMALS)
  const isNegative = number < 0 || Object.is(number, -0)
  const sign = isNegative && (options.preserveNegativeSign || /[1-9]/.test(magnitude)) ? '-' : ''
  const suffix = options.percent || isPercentage ? '%' : ''
  return sign + (decimals === undefined ? withoutTrailingZeros(magnitude) : magnitude) + suffix
}

/** At most two decimals, with separators. */
export function formatPlainNumber(number: number): string {
  if (!Number.isFinite(number)) return NO_VALUE
  const text = formatNumberText(number, { fractionDigits: 2, preserveNegativeSign: true })
  return groupThousands(withoutTrailingZeros(text))
}

/** Exactly so many decimals, with separators. A small loss stays a loss: "-0.00". */
export function formatGroupedNumber(number: number, decimals: number): string {
  if (!Number.isFinite(number)) return NO_VALUE
  return (number < 0 ? '-' : '') + groupThousands(roundedMagnitude(number, decimals))
}

/** Rounds the binary value, so 1.005 gives 1.00. A small loss stays a loss: "-0.00". */
export function fixedPointText(number: number, fewestDecimals: number, mostDecimals: number): string {
  const size = Math.abs(number)
  const fixed = size < FIXED_POINT_LIMIT ? size.toFixed(mostDecimals) : roundedMagnitude(size, mostDecimals)
  const [whole, fraction = ''] = fixed.split('.')
  const decimals = fraction.replace(/0+$/, '').padEnd(fewestDecimals, '0')
  const sign = number < 0 || Object.is(number, -0) ? '-' : ''
  return sign + whole + (decimals && `.${decimals}`)
}

export function priceText(value: unknown, fewestDecimals = 2): string {
  const price = toNumberOrNull(value)
  return price === null ? NO_VALUE : fixedPointText(price, fewestDecimals, PRICE_DECIMALS)
}

export const plusIfGain = (change: number | null) => (change !== null && change > 0 ? '+' : '')

function yuanText(value: unknown, mostDecimals: number): string {
  const amount = toNumberOrNull(value)
  if (amount === null) return NO_VALUE
  return `${amount < 0 ? '-' : ''}¥${groupThousands(fixedPointText(Math.abs(amount), 2, mostDecimals))}`
}

export const formatYuanGrouped = (value: unknown) => yuanText(value, 2)
export const formatYuanPrice = (value: unknown) => yuanText(value, PRICE_DECIMALS)

/** A ratio in ordinary fixed-point rounding. */
export function formatFixedPercent(ratio: number, decimals = 2): string {
  return Number.isFinite(ratio * 100) ? `${(ratio * 100).toFixed(decimals)}%` : NO_VALUE
}

/** Futures state their drawdowns in percentage points: the percentage without its sign. */
export function percentPointsText(value: unknown): string | null | undefined {
  if (value === null || value === undefined || value === '') return value
  return formatNumberText(value, { percent: true, preserveNegativeSign: true }).trim().replace(/%$/, '')
}
