import { AppConfig } from '@/platform/config'
import { credentialProvider } from './authGates'

export type HeaderMap = Record<string, string>

/** The bare token, without any scheme word; null when nothing usable is left or it could break a header. */
export function normalizeBearerToken(text?: string | null): string | null {
  const trimmed = text?.trim() ?? ''
  if (/[\r\n]/.test(trimmed) || /^bearer$/i.test(trimmed)) return null
  return trimmed.replace(/^(bearer\s+)+/i, '') || null
}

/** The headers that say who is signed in; without a user, only the fixed ones. */
export function credentialHeaders(): HeaderMap {
  const credential = credentialProvider.current?.()
  const headers: HeaderMap = { 'zentrafol-auth': '2', 'X-POC-Locale': credential?.locale.trim() || AppConfig.locale }
  const token = normalizeBearerToken(credential?.token)
  if (!token) return headers
  headers.Authorization = token
  if (isUserId(credential?.userId)) headers.uid = credential.userId
  return headers
}

export function publicHeaders(extra: HeaderMap = {}): HeaderMap {
  const headers = mergeHeaders(fixedHeaders(), extra)
  removeHeader(headers, 'uid')
  removeHeader(headers, 'authorization')
  return headers
}

export function signedInHeaders(explicitToken: string | null, extra: HeaderMap = {}): HeaderMap {
  const credential = credentialHeaders()
  const headers = mergeHeaders(fixedHeaders(), credential, explicitToken ? { Authorization: explicitToken } : {}, extra)
  // The user id is never the caller's to choose, and never travels without a token.
  removeHeader(headers, 'uid')
  const authorization = headerName(headers, 'authorization')
  if (credential.uid && authorization && normalizeBearerToken(headers[authorization])) headers.uid = credential.uid
  return headers
}

function fixedHeaders(): HeaderMap {
  return { 'Content-Type': 'application/json', 'X-POC-Locale': AppConfig.locale, 'zentrafol-auth': '2' }
}

/** Later entries replace earlier ones of the same name in any case, and keep their own spelling. */
function mergeHeaders(...layers: HeaderMap[]): HeaderMap {
  const merged: HeaderMap = {}
  for (const [name, value] of layers.flatMap(layer => Object.entries(layer))) {
    removeHeader(merged, name)
    merged[name] = value
  }
  return merged
}

function headerName(headers: HeaderMap, name: string): string | undefined {
  return Object.keys(headers).find(key => key.toLowerCase() === name.toLowerCase())
}

function removeHeader(headers: HeaderMap, name: string): void {
  const key = headerName(headers, name)
  if (key !== undefined) delete headers[key]
}

function isUserId(text: unknown): text is string {
  return typeof text === 'string' && /^\d+$/.test(text) && Number.isSafeInteger(Number(text)) && Number(text) > 0
}
