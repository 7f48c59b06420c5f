/** The gateway acts once for each id, so a write that is sent again keeps the id it was first given. */
export function newFileRequestId(): string {
  return `mobile-file-${Date.now()}-${Math.random().toString(36).slice(2)}`
}
