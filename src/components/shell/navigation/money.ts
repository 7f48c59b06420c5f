/** Number() alone would also read "0x10" and "0b1". */
const DECIMAL_OR_BLANK = /^\s*([+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?)?\s*$/i

/** A missing field gives null, while a field that is null or blank counts as 0. */
export function finiteOrNull(value: unknown): number | null {
  const isPlain = value === null || typeof value === 'number' || typeof value === 'boolean'
  const isDecimalText = typeof value === 'string' && DECIMAL_OR_BLANK.test(value)
  const number = isPlain || isDecimalText ? Number(value) : NaN
  return Number.isFinite(number) ? number : null
}
