/*
 * Turns the loosely typed detail of a tool event into the typed detail of a timeline block. The
 * kind is settled first and decides the route: a fetch gets a fresh object with few fields, every
 * other kind builds on the previous detail. Calling it again with its own last result accumulates
 * what successive events report.
 */
import type { ToolDetail, ToolDetailKind } from '@/services/api/records/runs'
import { asCount, isRecord, objectOrEmpty, textOf, type UnknownRecord } from '@/utils/values'

export const FetchErrorCodes: readonly string[] = [
  'fetch_failed',
  'empty_content',
  'unavailable',
  'invalid_input',
  'invalid_context',
  'web_fetch_budget_exhausted',
  'web_fetch_budget_pending',
]

const Kinds: readonly ToolDetailKind[] = ['file', 'command', 'search', 'fetch', 'generic', 'user_input']
const FetchTexts = ['host', 'title'] as const
const CallTexts = ['path', 'command', 'query', 'output', 'error', 'request_id', 'status'] as const

/** Built from a list of allowed fields, so that the fetched address and content never reach the timeline. */
function fetchDetail(detail: UnknownRecord, previous: Partial<ToolDetail>): ToolDetail {
  const result: ToolDetail = { kind: 'fetch' }
  for (const name of FetchTexts) {
    const text = textOf(detail[name]) ?? textOf(previous[name])
    if (text !== undefined) result[name] = text
  }

  const size = asCount(detail.content_chars) ?? previous.content_chars
  if (typeof size === 'number') result.content_chars = size

  // An empty string from the event beats an earlier error and so clears it. Text outside the known
  // codes is reduced: 'timed out' becomes 'fetch_failed'.
  const error = detail.error ?? previous.error ?? ''
  if (error !== '') result.error = FetchErrorCodes.find(code => code === error) ?? 'fetch_failed'
  return result
}

function callDetail(kind: ToolDetailKind, detail: UnknownRecord, previous: Partial<ToolDetail>): ToolDetail {
  // Starting from the previous detail keeps whatever this event leaves out; the lines below
  // overwrite only with values of the right type.
  const result: ToolDetail = { ...previous, kind }
  for (const name of CallTexts) {
    const text = textOf(detail[name])
    if (text !== undefined) result[name] = text
  }
  if (Number.isInteger(detail.exitCode)) result.exitCode = Number(detail.exitCode)
  if (Array.isArray(detail.questions)) result.questions = detail.questions
  if (isRecord(detail.answers)) result.answers = detail.answers
  return result
}

/** Lays the detail of an event over what earlier events of the same call have said. */
export function normalizeToolDetail(received: unknown, previous: Partial<ToolDetail> = {}): ToolDetail {
  const detail = objectOrEmpty(received)
  const kind = Kinds.find(known => known === detail.kind) ?? previous.kind ?? 'generic'
  const result = kind === 'fetch' ? fetchDetail(detail, previous) : callDetail(kind, detail, previous)

  // Truncation sticks: after one true, a later false still gives true. With neither said, the
  // field stays absent.
  if (typeof detail.truncated === 'boolean' || previous.truncated === true) {
    result.truncated = detail.truncated === true || previous.truncated === true
  }
  return result
}
