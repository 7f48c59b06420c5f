import { attempt } from '@/utils/attempt'

/** In a browser tab's own storage: whose it is. */
const TAB_USER_KEY = 'mirt.browser-tab.user'

type StorageOperation = 'read' | 'write' | 'remove'

/** Whether the platform's own storage, which keeps the types of values, offers the operation. */
export function hasRawStorage(operation: StorageOperation): boolean {
  const calls = attempt(() => ({ read: uni.getStorageSync, write: uni.setStorageSync, remove: uni.removeStorageSync }))
  return typeof calls?.[operation] === 'function'
}

/** The platform's storage as it is: a missing key reads as the empty text, and a failure throws. */
export function readRawStorage(key: string): unknown {
  return uni.getStorageSync(key)
}

/** Throws when the value could not be stored. */
export function writeRawStorage(key: string, value: unknown): void {
  uni.setStorageSync(key, value)
}

/** Throws when the key could not be removed. */
export function removeRawStorage(key: string): void {
  uni.removeStorageSync(key)
}

function readBrowserStorage(key: string): unknown {
  const text = localStorage.getItem(key) ?? ''
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

function writeBrowserStorage(key: string, value: unknown): void {
  const text: string | undefined = JSON.stringify(value)
  if (text !== undefined) localStorage.setItem(key, text)
}

/** The stored value; null when there is none, when it is the empty text and when the read fails. */
export function readStorage(key: string): unknown {
  const value = attempt(() => (hasRawStorage('read') ? readRawStorage(key) : readBrowserStorage(key)))
  return value === undefined || value === '' ? null : value
}

/** Never throws: a value that cannot be stored is lost, and the answer is false. */
export function writeStorage(key: string, value: unknown): boolean {
  const write = hasRawStorage('write') ? writeRawStorage : writeBrowserStorage
  try {
    write(key, value)
    return true
  } catch {
    return false
  }
}

/** Never throws. */
export function removeStorage(key: string): void {
  attempt(() => (hasRawStorage('remove') ? removeRawStorage(key) : localStorage.removeItem(key)))
}

/** None when they cannot be listed. */
export function storageKeys(): string[] {
  return attempt(() => (hasRawStorage('read') ? uni.getStorageInfoSync().keys : Object.keys(localStorage))) ?? []
}

/**
 * Reports what another browser tab has stored or removed: the key, or null for everything. Nothing else shares a
 * storage, so outside a browser it never does.
 */
export function onStoredElsewhere(report: (key: string | null) => void): () => void {
  const listener = ({ key }: StorageEvent) => report(key)
  // A browser may keep a page that the user has left for the way back, and tells it nothing meanwhile.
  const onReturn = ({ persisted }: PageTransitionEvent) => persisted && report(null)
  attempt(() => {
    window.addEventListener('storage', listener)
    window.addEventListener('pageshow', onReturn)
  })
  return () =>
    attempt(() => {
      window.removeEventListener('storage', listener)
      window.removeEventListener('pageshow', onReturn)
    })
}

const keysWrittenHere = new Set<string>()

/** A value that only this browser tab has, and has again after a reload. Undefined outside a browser. */
export function readTabStorage(key: string): string | undefined {
  return attempt(() => {
    // A duplicated tab begins with a copy of the values, and as if the user had gone back to the page.
    const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
    const isCopy = start?.type === 'back_forward' && !keysWrittenHere.has(key)
    return isCopy ? undefined : (sessionStorage.getItem(key) ?? undefined)
  })
}

/** An empty value is removed. */
export function writeTabStorage(key: string, value: string): void {
  keysWrittenHere.add(key)
  attempt(() => (value ? sessionStorage.setItem(key, value) : sessionStorage.removeItem(key)))
}

/** Other sites may share the address, such as the one for topping up. What they keep stays. */
export function clearTabStorage(): void {
  const ownKeys = attempt(() => Object.keys(sessionStorage).filter(key => key.startsWith('mirt.'))) ?? []
  for (const key of ownKeys) writeTabStorage(key, '')
}

/** Keeps it for one user, or with an empty id for nobody. What it holds of another, whose session ran out here, goes. */
export function claimTabStorage(userId: string): void {
  const owner = attempt(() => sessionStorage.getItem(TAB_USER_KEY))
  if (owner && owner !== userId) clearTabStorage()
  writeTabStorage(TAB_USER_KEY, userId)
}
