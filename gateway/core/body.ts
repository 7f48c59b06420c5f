/** Checks of what a call sends. Each refuses with 422, as the real gateway does. */
import { Refusal } from './routes'

export type Fields = Record<string, unknown>

export function invalid(what: string): Refusal {
  return new Refusal(422, 'validation_error', `Invalid ${what}`)
}

export function fieldsOf(body: unknown, what = 'body'): Fields {
  // typeof gives "object" for null and arrays too, hence the extra tests. A Buffer gets through
  // here and is refused when a named field is looked up.
  if (typeof body !== 'object' || body === null || Array.isArray(body)) throw invalid(what)
  return body as Fields
}

export function textField(fields: Fields, name: string, pattern?: RegExp): string {
  const value = fields[name]
  // Give a pattern without the g flag, since its test would start where the last match ended.
  if (typeof value !== 'string' || (pattern && !pattern.test(value))) throw invalid(name)
  return value
}

export function integerField(fields: Fields, name: string): number {
  const value = fields[name]
  if (typeof value !== 'number' || !Number.isSafeInteger(value)) throw invalid(name)
  return value
}
