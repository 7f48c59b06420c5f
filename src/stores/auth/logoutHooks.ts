import { attempt, ignore } from '@/utils/attempt'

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

const saves = new Map<string, () => void>()

/** For whoever stores what the user types only after a pause: `save` does it at once. */
export function registerSave(name: string, save: () => void): void {
  saves.set(name, save)
}

/** Before the hooks, wherever the user is to find everything again. After a sign-out nobody is. */
export function saveTypedWork(): void {
  saves.forEach(save => attempt(save))
}
