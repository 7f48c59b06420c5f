/** The gateway acts once for each id, so a write that is repeated keeps the id it was first given. */
export function newRequestId(): string {
  const randomDigits = () => Math.random().toString(36).slice(2)
  return `mobile-${Date.now().toString(36)}-${randomDigits()}-${randomDigits()}`
}
