/**
 * Readers from which the form of a reply is put together. Each gives the value when it is of its kind, else nothing,
 * so an odd field costs only itself. What cannot be done without is `needed`.
 */
import { isFiniteNumber, isRecord, type UnknownRecord } from '@/utils/values'
import { malformed } from './listReply'

export type Reader<Value = unknown> = (value: unknown) => Value | undefined

/** Null passes too: it is how the gateway says "none". */
const kind =
  (isOfKind: (value: unknown) => boolean): Reader =>
  value =>
    value === null || isOfKind(value) ? value : undefined

export const text = kind(value => typeof value === 'string')
export const number = kind(isFiniteNumber)
export const flag = kind(value => typeof value === 'boolean')
/** A decimal text or a number. */
export const figure = kind(value => typeof value === 'string' || isFiniteNumber(value))

/** The same reader for each of these fields, whose names are parted by blanks. */
export function each(reader: Reader, names: string): Record<string, Reader> {
  return Object.fromEntries(names.split(' ').map(name => [name, reader]))
}

export function orElse(fallback: unknown, reader: Reader): Reader {
  return value => reader(value) ?? fallback
}

/** Fails the whole reply when the value is missing or of another kind. */
export function needed<Value>(reader: Reader<Value>): (value: unknown) => Value {
  return value => {
    const read = reader(value)
    if (read === undefined || read === null) throw malformed()
    return read
  }
}

/** For a record of which any field may be missing, but not all of them. */
export function filled<Shape extends object>(reader: Reader<Shape>): Reader<Shape> {
  return value => {
    const record = reader(value)
    return record && Object.keys(record).length > 0 ? record : undefined
  }
}

/** Items that cannot be read are left out. */
export function list(item: Reader): Reader {
  return value => (Array.isArray(value) ? value.map(one => item(one)).filter(one => one != null) : undefined)
}

/** A record. Fields that are not named pass as they are; without its `key` the record counts as missing. */
export function shaped<Shape = UnknownRecord>(fields: Record<string, Reader>, key?: string): Reader<Shape> {
  const readers = Object.entries(fields)
  return value => {
    if (!isRecord(value)) return undefined
    const record = { ...value }
    for (const [name, read] of readers) {
      const field = record[name] === null ? (read(null) ?? null) : read(record[name])
      if (field !== undefined) record[name] = field
      else if (name in record) delete record[name]
    }
    return key === undefined || record[key] ? (record as Shape) : undefined
  }
}
