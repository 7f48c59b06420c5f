/** Number() alone would also read "0x10" and "0b1". */
const DECIMAL_OR_BLANK = /^\s*([+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?)?\s*$/i

/** A missing field gives null, while a field that is null or blank counts as 0. */
export function finiteOrNull(value: unknown): number | null {
  const isPlain = value === null || typeof value === 'number' || typeof value === 'boolean'
  const isDecimalText = typeof value === 'string' && DECIMAL_OR_BLANK.test(value)
  const number = isPlain || isDecimalText ? Number(value) : NaN
  return Number.isFinite(number) ? number : null
}

function withTwoDecimals(amount: number): string {
  // From here on toFixed answers with an exponent.
  if (amount < 1e21) return amount.toFixed(2)
  const [digits, exponent] = amount.toExponential(100).replace('.', '').split('e+')
  const length = Number(exponent) + 1
  return `${digits.padEnd(length, '0').slice(0, length)}.00`
}

/** "-1,234.50". By hand, because WeChat on Android has no Intl. */
export function formatMoneyText(value?: number | null): string {
  if (value == null || !Number.isFinite(value)) return '--'
  const grouped = withTwoDecimals(Math.abs(value)).replace(/\B(?=(\d{3})+\.)/g, ',')
  return value < 0 ? `-${grouped}` : grouped
}
