import { isNonBlankText, isRecord } from '@/utils/values'

export interface AuthUser {
  id: number
  name: string
  avatar: string | null
}

export interface AuthSession {
  accessToken: string
  /** The account service issues none: a session lasts until its token is rejected. */
  refreshToken: string | null
  user: AuthUser
}

export function isUserId(value: unknown): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value > 0
}

export function isTextOrNull(value: unknown): value is string | null {
  return value === null || typeof value === 'string'
}

function isValidUser(value: unknown): value is AuthUser {
  return isRecord(value) && isUserId(value.id) && isNonBlankText(value.name) && isTextOrNull(value.avatar)
}

export function isValidSession(value: unknown): value is AuthSession {
  if (!isRecord(value)) return false
  // The token travels in a header, where a line break would start another one.
  const hasToken = isNonBlankText(value.accessToken) && !/[\r\n]/.test(value.accessToken)
  return hasToken && isTextOrNull(value.refreshToken) && isValidUser(value.user)
}
