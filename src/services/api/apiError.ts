/** The failure of a call or of a sign-in step. `status` is 0 when there was no reply. */
export class ApiError extends Error {
  override readonly name = 'ApiError'

  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details?: unknown,
  ) {
    super(message)
  }
}

/** The gateway said no and did not act. After any other failure it may have; a 408 can be cut off half-way. */
export function isClearRefusal(failure: unknown): boolean {
  return failure instanceof ApiError && failure.status >= 400 && failure.status < 500 && failure.status !== 408
}

/** These are answered before the gateway looks at what is asked, so they say nothing about an earlier try. */
const UNREAD = [401, 429]

/** No try under this request id was carried out or will be: the id may be forgotten. */
export function isFinalRefusal(failure: unknown): failure is ApiError {
  return failure instanceof ApiError && isClearRefusal(failure) && !UNREAD.includes(failure.status)
}
