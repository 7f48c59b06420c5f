import { isFiniteNumber } from '@/utils/values'
import { isFlat } from '../charts/axes/extents'

export interface NumberRange {
  min: number
  max: number
}

/** Nothing when no value is a number. By a loop, since engines limit how many arguments `Math.min` may get. */
export function rangeOf(values: readonly unknown[]): NumberRange | undefined {
  const range = { min: Infinity, max: -Infinity }
  for (const value of values.filter(isFiniteNumber)) {
    range.min = Math.min(range.min, value)
    range.max = Math.max(range.max, value)
  }
  if (range.min > range.max) return undefined
  return isFlat(range.min, range.max) ? { min: range.min, max: range.min } : range
}
