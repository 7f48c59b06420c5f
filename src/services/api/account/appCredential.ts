/** The signed-in session of the native app. Unlike other local state, every failure to keep it is reported. */
import { hasRawStorage, readRawStorage, removeRawStorage, writeRawStorage } from '@/platform/storage'
import { isRecord } from '@/utils/values'
import { ApiError } from '../apiError'
import { isTextOrNull, type AuthUser } from './session'

interface AppCredentialRecord {
  accessToken: string
  refreshToken: string | null
  expiresAt?: number | null
  user?: AuthUser
}

const STORAGE_KEY = 'mirt.app.credential'

const FAILURE_MESSAGES = {
  APP_STORAGE_UNAVAILABLE: 'App 凭证存储不可用',
  APP_STORAGE_INVALID_VALUE: 'App 凭证内容无效',
  APP_STORAGE_READ_FAILED: '读取 App 凭证失败',
  APP_STORAGE_WRITE_FAILED: '保存 App 凭证失败',
  APP_STORAGE_CLEAR_FAILED: '清除 App 凭证失败',
}

interface StorageFailure {
  ok: false
  error: { code: keyof typeof FAILURE_MESSAGES; message: string; cause?: unknown }
}

type StorageResult<Value = undefined> = { ok: true; value: Value } | StorageFailure

export function storageFailure(code: StorageFailure['error']['code'], cause?: unknown): StorageFailure {
  return { ok: false, error: { code, message: FAILURE_MESSAGES[code], cause } }
}

export function storageApiError({ error }: StorageFailure): ApiError {
  return new ApiError(500, error.code, error.message, error.cause)
}

export function throwIfFailed(result: StorageResult): void {
  if (!result.ok) throw storageApiError(result)
}

function isNonEmptyText(value: unknown): boolean {
  return typeof value === 'string' && value !== ''
}

function isStoredUser(value: unknown): boolean {
  return isRecord(value) && Number.isFinite(value.id) && isNonEmptyText(value.name) && isTextOrNull(value.avatar)
}

/** Checks the shape only; whether the record is a usable session is `isValidSession`'s question. */
function isStoredAppCredential(value: unknown): value is AppCredentialRecord {
  return (
    isRecord(value) &&
    isNonEmptyText(value.accessToken) &&
    isTextOrNull(value.refreshToken) &&
    Number.isFinite(value.expiresAt ?? 0) &&
    (value.user === undefined || isStoredUser(value.user))
  )
}

export function readAppCredential(): StorageResult<AppCredentialRecord | null> {
  if (!hasRawStorage('read')) return storageFailure('APP_STORAGE_UNAVAILABLE')
  try {
    const value = readRawStorage(STORAGE_KEY) ?? ''
    if (value === '') return { ok: true, value: null }
    return isStoredAppCredential(value) ? { ok: true, value } : storageFailure('APP_STORAGE_INVALID_VALUE')
  } catch (cause) {
    return storageFailure('APP_STORAGE_READ_FAILED', cause)
  }
}

export function saveAppCredential(record: AppCredentialRecord): StorageResult {
  if (!isStoredAppCredential(record)) return storageFailure('APP_STORAGE_INVALID_VALUE')
  if (!hasRawStorage('write')) return storageFailure('APP_STORAGE_UNAVAILABLE')
  try {
    writeRawStorage(STORAGE_KEY, record)
    return { ok: true, value: undefined }
  } catch (cause) {
    return storageFailure('APP_STORAGE_WRITE_FAILED', cause)
  }
}

export function clearAppCredential(): StorageResult {
  if (!hasRawStorage('remove')) return storageFailure('APP_STORAGE_UNAVAILABLE')
  try {
    removeRawStorage(STORAGE_KEY)
    return { ok: true, value: undefined }
  } catch (cause) {
    return storageFailure('APP_STORAGE_CLEAR_FAILED', cause)
  }
}
