/** Small questions about values that come from outside: replies, frames, stored records. */

export type UnknownRecord = Record<string, unknown>

/** An object that is neither null nor a list. */
export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value)
}

export function isNonBlankText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== ''
}

/** A whole number from 0 up, small enough to be exact. */
export function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0
}

export function asCount(value: unknown): number | undefined {
  return isCount(value) ? value : undefined
}

/** A finite number that is not negative: a duration, a cost, a percentage. */
export function amountOf(value: unknown): number | undefined {
  return isFiniteNumber(value) && value >= 0 ? value : undefined
}

/** Narrower than `Number`, which also reads "0x10", "Infinity" and the empty text. */
export const DECIMAL_NUMERAL = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i

/** A finite number, which may have come as a text. */
export function numberOf(value: unknown): number | undefined {
  const number = typeof value === 'string' && DECIMAL_NUMERAL.test(value.trim()) ? Number(value) : value
  return isFiniteNumber(number) ? number : undefined
}

export function toNumberOrNull(value: unknown): number | null {
  return numberOf(value) ?? null
}

/** As `Number` counts: null, false and a text of blanks are 0. Only a missing value is no number. */
export function numberBlankAsZero(value: unknown): number | null {
  const isBlank = value === null || typeof value === 'boolean' || (typeof value === 'string' && value.trim() === '')
  return isBlank ? Number(value) : toNumberOrNull(value)
}

export function textOf(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

export function filledText(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}

export function booleanOf(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined
}

export function objectOrEmpty(value: unknown): UnknownRecord {
  return isRecord(value) ? value : {}
}

export function listOrEmpty(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** The items of a list that are objects; none when it is no list. */
export function recordsIn<Item extends object>(list: readonly Item[] | null | undefined): Item[]
export function recordsIn(list: unknown): UnknownRecord[]
export function recordsIn(list: unknown): object[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}

export function withoutUndefined<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T
}

/** The fields that hold a plain value. A list or an object in the place of one would be shown as its JSON. */
export function plainFieldsOf(record: UnknownRecord): UnknownRecord {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value === null || typeof value !== 'object'))
}

export function hasOwn(record: object, key: PropertyKey): boolean {
  return Object.prototype.hasOwnProperty.call(record, key)
}

/** Looks a key up without reaching the prototype: "constructor" and "toString" are possible codes and ids. */
export function ownValue<T>(table: Readonly<Record<string, T>>, key: string): T | undefined {
  // Read first: Vue does not track `hasOwn`, so a computed value would miss a key that is added later.
  const value = table[key]
  return hasOwn(table, key) ? value : undefined
}

export function clamp(value: number, minimum: number, maximum: number): number {
  return Math.min(maximum, Math.max(minimum, value))
}
