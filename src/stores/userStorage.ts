/**
 * What is stored for one user. It goes when they sign out or somebody else signs in, not when their session runs out.
 * Unfinished uploads are not among it: they can be resumed.
 */
import { AppConfig } from '@/platform/config'
import { clearTabStorage, removeStorage, storageKeys } from '@/platform/storage'
import { workspacePrefix, workspaceStorageKey } from './next/saved/storageKey'

/** Followed by the user id, a colon and the conversation. */
export const WORKBENCH_LAYOUT_PREFIX = 'mirt.workbench.layout:'
const KEPT_MESSAGES_PREFIX = 'mirt.kept-messages:'
const PARKED_UPLOADS_PREFIX = 'mirt.parked-uploads:'
const BEGUN_ANSWERS_PREFIX = 'mirt.begun-answers:'

export function keptMessagesStorageKey(userId: string): string {
  return KEPT_MESSAGES_PREFIX + userId
}

export function parkedUploadsStorageKey(userId: string): string {
  return PARKED_UPLOADS_PREFIX + userId
}

export function begunAnswersStorageKey(userId: string): string {
  return BEGUN_ANSWERS_PREFIX + userId
}

/** Null for a user whose choices are not stored. */
export function splitWidthStorageKey(userId: string): string | null {
  const key = workspaceStorageKey(userId, AppConfig.apiBaseUrl)
  return key && `${key}:factor-detail.left-width`
}

function removeWhere(isGoing: (userId: string) => boolean): void {
  const prefixes = [
    workspacePrefix(AppConfig.apiBaseUrl),
    WORKBENCH_LAYOUT_PREFIX,
    KEPT_MESSAGES_PREFIX,
    PARKED_UPLOADS_PREFIX,
    BEGUN_ANSWERS_PREFIX,
  ]
  for (const key of storageKeys()) {
    const prefix = prefixes.find(known => key.startsWith(known))
    if (prefix && isGoing(key.slice(prefix.length).split(':')[0])) removeStorage(key)
  }
}

export function removeUserStorage(userId: string): void {
  removeWhere(owner => owner === userId)
  clearTabStorage()
}

/** Found by its keys: nothing else may name a user whose session has run out. */
export function removeStorageOfOthers(userId: string): void {
  removeWhere(owner => owner !== userId)
}
