import { AppConfig } from '@/platform/config'
import { ApiError } from './apiError'

export type RequestTarget = 'api' | 'gateway' | 'auth'

const CREDENTIAL_KEY = /^(token|access_token|authorization)$/i
const DOT_SEGMENT = /^(\.|%2e){1,2}$/i

/** The absolute address of a call. Refuses a path that could leak a credential or reach another operation. */
export function resolveRequestUrl(path: string, target: RequestTarget = 'api'): string {
  if (!isSafePath(path)) throw unsafeUrl()
  const base = baseOf(target)
  if (!base) throw new ApiError(503, 'API_BACKEND_UNAVAILABLE', '缺少有效的服务地址')
  const repeatsApi = target === 'api' && /^\/api($|[/?])/.test(path)
  return (repeatsApi ? base.replace(/\/api\/?$/, '') : base) + path
}

/** Keeps an id inside one path segment. No encoding protects "." and "..": URL parsers undo it and step up. */
export function encodePathSegment(text: string): string {
  if (DOT_SEGMENT.test(text)) throw unsafeUrl()
  return encodeURIComponent(text)
}

/** Leaves out null, absent and empty values; 0 and false are sent. */
export function buildQueryString(query: object = {}): string {
  return Object.entries(query)
    .filter(([, value]) => value !== null && value !== undefined && value !== '')
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(String(value))}`)
    .join('&')
}

/** Scheme and authority of a web address; null for anything else, also for an authority that names a user. */
export function originOf(url: string): string | null {
  const match = /^(https?):\/\/([^/?#\s@]+)(?:[/?#]|$)/i.exec(url)
  return match && `${match[1].toLowerCase()}://${match[2]}`
}

function baseOf(target: RequestTarget): string | null {
  if (target === 'auth' && AppConfig.authOrigin) return originOf(AppConfig.authOrigin)
  if (target === 'auth' || target === 'gateway') return originOf(AppConfig.gatewayOrigin || AppConfig.apiBaseUrl)
  return AppConfig.apiBaseUrl
}

function isSafePath(path: string): boolean {
  if (!path.startsWith('/') || path.startsWith('//')) return false
  const [route, ...query] = path.split('?')
  return !hasDotSegment(route) && query.join('?').split('&').every(isSafeQueryField)
}

function hasDotSegment(route: string): boolean {
  // As a URL parser reads it: tabs and line breaks vanish, a backslash is a slash, "#" ends the path.
  return route
    .replace(/[\t\r\n]/g, '')
    .split(/[/\\#]/)
    .some(segment => DOT_SEGMENT.test(segment.trim()))
}

function isSafeQueryField(field: string): boolean {
  try {
    return !CREDENTIAL_KEY.test(decodeURIComponent(field.split('=')[0].replace(/\+/g, ' ')))
  } catch {
    return false
  }
}

function unsafeUrl(): ApiError {
  return new ApiError(400, 'UNSAFE_REQUEST_URL', '请求地址不安全')
}
