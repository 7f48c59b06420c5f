/** What to tell the user about a failure. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : '请求失败，请重试'
}

/** The failure's own message where it has one, else the words that the screen has for this step. */
export function failureText(failure: unknown, fallback: string): string {
  return (failure instanceof Error && failure.message) || fallback
}
