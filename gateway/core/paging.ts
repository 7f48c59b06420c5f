import { invalid } from './body'

const MAX_LIMIT = 100

export function limitOf(query: URLSearchParams, usual: number, maximum = MAX_LIMIT): number {
  const limit = Number(query.get('limit') ?? usual)
  if (!Number.isInteger(limit) || limit < 1 || limit > maximum) throw invalid('limit')
  return limit
}

/** The groups of a cursor of the expected form; none when the call has no cursor. */
export function cursorParts(query: URLSearchParams, name: string, form: RegExp): string[] | undefined {
  const cursor = query.get(name)
  if (!cursor) return undefined
  const match = form.exec(cursor)
  if (!match) throw invalid(name)
  return match.slice(1)
}

export function offsetOf(query: URLSearchParams): number {
  return Number(cursorParts(query, 'offset', /^(\d{1,9})$/)?.[0] ?? 0)
}
