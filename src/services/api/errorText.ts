/** What to tell the user about a failure. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : '请求失败，请重试'
}
