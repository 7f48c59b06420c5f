import { ignore } from '@/utils/attempt'

/**
 * Uploads must have ended before the conversation they belong to is cleared, whichever module is loaded
 * first. So their places stand here, and their owners fill them by registering under the same names.
 */
const logoutHooks = new Map<string, () => void>([
  ['next-files', ignore],
  ['next-composer-uploads', ignore],
])

/** Clears what belongs to a user at every sign-in, sign-out and expiry. A known name keeps its place in the order. */
export function registerLogoutHook(name: string, clearUserState: () => void): void {
  logoutHooks.set(name, clearUserState)
}

export function runLogoutHooks(): void {
  logoutHooks.forEach(hook => hook())
}
