import { ApiError } from '@/services/api/apiError'

/** What the request layer says, in English, when no reply came or the reply told nothing. */
const WORDLESS_FAILURES = ['Network request failed', 'Network request timed out', 'Request failed']

export function isUnreachable(failure: unknown): boolean {
  return failure instanceof ApiError && WORDLESS_FAILURES.includes(failure.message)
}

/** The account service's own words where it had any. */
export function failureText(failure: unknown, fallback: string): string {
  const message = failure instanceof Error && !isUnreachable(failure) ? failure.message : ''
  return message || fallback
}
