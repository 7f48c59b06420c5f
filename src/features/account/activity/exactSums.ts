/** Sums and averages of compute amounts, without floating point. */
import { decimalToText, parseDecimal, powerOfTen, sumDecimals } from '@/features/conversation/amounts/decimals'

const AVERAGE_SCALE = 4

const isPlainDecimal = (value: string) => /^\d+(\.\d+)?$/.test(value)

/** Whatever is not digits with an optional fraction counts as 0. */
export function sumOfPlain(values: unknown[]): string {
  return sumDecimals(['0', ...values.map(String).filter(isPlainDecimal)]) ?? '0'
}

/** Rounded half-up to four decimals. */
export function averageOf(total: unknown, count: number): string {
  const decimal = isPlainDecimal(String(total)) ? parseDecimal(String(total)) : undefined
  if (!decimal || count === 0) return '0'
  const dividend = decimal.coefficient * powerOfTen(AVERAGE_SCALE)
  const divisor = BigInt(count) * powerOfTen(decimal.scale)
  const two = BigInt(2)
  return decimalToText({ coefficient: (two * dividend + divisor) / (two * divisor), scale: AVERAGE_SCALE })
}
