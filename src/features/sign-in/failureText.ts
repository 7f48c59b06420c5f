/** The failure's own message where it has one. */
export function failureText(failure: unknown, fallback: string): string {
  return (failure instanceof Error && failure.message) || fallback
}
