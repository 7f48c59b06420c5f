/** Where a session waits between two starts. Each platform kind has a form of its own. */
import { isRealMode } from '@/platform/config'
import { isH5Platform } from '@/platform/probes'
import { readStorage, removeStorage, writeStorage } from '@/platform/storage'
import { isMockSession, type AuthAdapterKind } from '@/services/api/account/adapters'
import {
  clearAppCredential,
  readAppCredential,
  saveAppCredential,
  storageApiError,
  storageFailure,
  throwIfFailed,
} from '@/services/api/account/appCredential'
import { isValidSession, type AuthSession, type AuthUser } from '@/services/api/account/session'
import type { ApiError } from '@/services/api/apiError'
import { isRecord } from '@/utils/values'

interface LoadedSession {
  session: AuthSession | null
  /** Only the native app reports a record that it cannot read or use. */
  error: ApiError | null
}

const BROWSER_KEY = 'mirt.auth.session'
/** The id of the user whose session has run out. Other browser tabs tell by it that nobody has signed out. */
const EXPIRED_KEY = 'mirt.auth.expired'
const WEAPP_KEY = 'mirt.auth.session.real.weapp'
const WEAPP_RECORD_VERSION = 1
/** Earlier versions kept the user's workspace here. */
const LEGACY_WORKSPACE_KEY = 'mirt.workspace.v1'

const NOBODY: LoadedSession = { session: null, error: null }

function isLeftByDemoBuild(record: unknown): boolean {
  return isRealMode() && isMockSession(record)
}

function discardInvalidAppCredential(): LoadedSession {
  const cleared = clearAppCredential()
  return { session: null, error: storageApiError(cleared.ok ? storageFailure('APP_STORAGE_INVALID_VALUE') : cleared) }
}

function loadAppSession(): LoadedSession {
  const read = readAppCredential()
  if (!read.ok) {
    if (read.error.code === 'APP_STORAGE_INVALID_VALUE') return discardInvalidAppCredential()
    return { session: null, error: storageApiError(read) }
  }
  if (read.value === null) return NOBODY
  if (isLeftByDemoBuild(read.value)) {
    clearAppCredential()
    return NOBODY
  }
  const { accessToken, refreshToken, user } = read.value
  const session = { accessToken, refreshToken, user }
  return isValidSession(session) ? { session, error: null } : discardInvalidAppCredential()
}

function sessionOfWeappRecord(record: unknown): unknown {
  const isCurrent = isRecord(record) && record.version === WEAPP_RECORD_VERSION && record.platform === 'weapp'
  return isCurrent ? record.session : null
}

function loadOrRemove(key: string, sessionOf: (record: unknown) => unknown): LoadedSession {
  const record = readStorage(key)
  const session = sessionOf(record)
  if (isValidSession(session) && !isLeftByDemoBuild(record)) return { session, error: null }
  if (record !== null) removeStorage(key)
  return NOBODY
}

/** The mini-program never trusts a session in the browser's form. */
export function removeForeignSession(kind: AuthAdapterKind): void {
  if (kind === 'weapp') removeStorage(BROWSER_KEY)
}

/** Whether a change of this key, or with null of all, may have changed the session of a browser. */
export function holdsBrowserSession(key: string | null): boolean {
  return key === null || key === BROWSER_KEY
}

/** A stored value that is no usable session is removed on the way. */
export function loadSession(kind: AuthAdapterKind): LoadedSession {
  removeForeignSession(kind)
  if (kind === 'app') return loadAppSession()
  if (kind === 'weapp') return loadOrRemove(WEAPP_KEY, sessionOfWeappRecord)
  return loadOrRemove(BROWSER_KEY, record => record)
}

/** Throws when the native app cannot keep the credential. */
export function saveSession(kind: AuthAdapterKind, session: AuthSession): void {
  if (kind === 'app') throwIfFailed(saveAppCredential(session))
  else if (kind === 'weapp') writeStorage(WEAPP_KEY, { version: WEAPP_RECORD_VERSION, platform: 'weapp', session })
  else {
    writeStorage(BROWSER_KEY, session)
    removeStorage(EXPIRED_KEY)
  }
}

/** The id of the user whose work this browser keeps: they are signed in, or their session has run out. Else empty. */
export function keptUserId(kind: AuthAdapterKind): string {
  return String(loadSession(kind).session?.user.id ?? readStorage(EXPIRED_KEY) ?? '')
}

/** `expiredUser` is for a session that ran out. Answers with the failure when the native app's credential is still there. */
export function removeSession(kind: AuthAdapterKind, expiredUser?: AuthUser): ApiError | null {
  // First, as the other browser tabs look when the session goes.
  if (expiredUser && isH5Platform()) writeStorage(EXPIRED_KEY, expiredUser.id)
  else removeStorage(EXPIRED_KEY)
  removeStorage(LEGACY_WORKSPACE_KEY)
  if (kind === 'app') {
    const cleared = clearAppCredential()
    return cleared.ok ? null : storageApiError(cleared)
  }
  if (kind === 'weapp') removeStorage(WEAPP_KEY)
  removeStorage(BROWSER_KEY)
  return null
}
