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
