/** Readers of research results, whose members may be missing, null, texts or of another kind altogether. */
import { isRecord, toNumberOrNull, type UnknownRecord } from '@/utils/values'

export { firstPresent } from '@/services/realtime/research/researchValue'

export function isPresent(value: unknown): boolean {
  return value !== null && value !== undefined
}

export function isFilled(value: unknown): boolean {
  return isPresent(value) && value !== ''
}

export function hasMembers(value: unknown): value is UnknownRecord {
  return isRecord(value) && Object.keys(value).length > 0
}

/** Any value as text: empty for a missing one, JSON for an object or a list. */
export function valueText(value: unknown): string {
  if (!isPresent(value)) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

export function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

/** The number of a chart datum, which may be wrapped as `{ value }` or be the end of an `[x, y]` pair. */
export function lastNumber(value: unknown): number | null {
  const inner = isRecord(value) ? value.value : value
  return toNumberOrNull(Array.isArray(inner) ? inner[inner.length - 1] : inner)
}

export function isPercentText(value: unknown): value is string {
  return trimmedText(value).endsWith('%')
}

/** A ratio that may have come as a percentage: "12.5%" and 0.125 read alike. */
export function ratioOrNull(value: unknown): number | null {
  if (!isPercentText(value)) return toNumberOrNull(value)
  const percentage = toNumberOrNull(value.trim().slice(0, -1))
  return percentage === null ? null : percentage / 100
}

/** Keeps the order of keys, on which the comparison of saved and edited parameters relies. */
export function deepCopy<Value>(value: Value): Value {
  return value === undefined ? value : JSON.parse(JSON.stringify(value))
}
