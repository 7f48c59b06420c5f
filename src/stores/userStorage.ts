/** What is stored for one user, and goes when they sign out. Unfinished uploads are not among it: they can be resumed. */
import { AppConfig } from '@/platform/config'
import { clearTabStorage, removeStorage, storageKeys } from '@/platform/storage'
import { asidePrefix, workspaceStorageKey } from './next/saved/storageKey'

/** Followed by the user id, a colon and the conversation. */
export const WORKBENCH_LAYOUT_PREFIX = 'mirt.workbench.layout:'

export function keptMessagesStorageKey(userId: string): string {
  return `mirt.kept-messages:${userId}`
}

export function parkedUploadsStorageKey(userId: string): string {
  return `mirt.parked-uploads:${userId}`
}

export function begunAnswersStorageKey(userId: string): string {
  return `mirt.begun-answers:${userId}`
}

/** Null for a user whose choices are not stored. */
export function splitWidthStorageKey(userId: string): string | null {
  const key = workspaceStorageKey(userId, AppConfig.apiBaseUrl)
  return key && `${key}:factor-detail.left-width`
}

export function removeUserStorage(userId: string): void {
  const recordKey = workspaceStorageKey(userId, AppConfig.apiBaseUrl)
  const prefixes = [`${WORKBENCH_LAYOUT_PREFIX}${userId}:`, ...(recordKey ? [asidePrefix(recordKey)] : [])]
  const listed = storageKeys().filter(key => prefixes.some(prefix => key.startsWith(prefix)))
  const ownKeys = [keptMessagesStorageKey, parkedUploadsStorageKey, begunAnswersStorageKey].map(keyOf => keyOf(userId))
  for (const key of [recordKey, splitWidthStorageKey(userId), ...ownKeys, ...listed]) {
    if (key) removeStorage(key)
  }
  clearTabStorage()
}
