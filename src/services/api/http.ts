/** Sends every call to the backends. No retry, no cache: a call settles once, with a body or an `ApiError`. */
import { AppConfig, isRealMode } from '@/platform/config'
import { sendRequest, type HttpMethod, type HttpReply } from '@/platform/network/request'
import { isRecord } from '@/utils/values'
import { ApiError } from './apiError'
import { awaitAuthInitialization, credentialProvider, handleAuthFailure } from './authGates'
import { failureOfReply, isUnauthorizedBody, parseBody } from './replies'
import {
  credentialHeaders,
  normalizeBearerToken,
  publicHeaders,
  signedInHeaders,
  type HeaderMap,
} from './requestHeaders'
import { originOf, resolveRequestUrl, type RequestTarget } from './requestUrl'

export { credentialHeaders, normalizeBearerToken, resolveRequestUrl }

export interface RequestOptions {
  method?: HttpMethod
  /** The JSON body; on a GET, the query. */
  data?: unknown
  headers?: HeaderMap
  auth?: 'required' | 'public'
  /** Stands in for the signed-in user's token, for the steps of a sign-in that come before the session. */
  token?: string
  target?: RequestTarget
  timeout?: number
}

/** The platform's own time-out comes first; the guard is for a platform that never calls back. */
const GUARD_MARGIN_MS = 8000

export async function buildRequestHeaders(options: RequestOptions = {}): Promise<HeaderMap> {
  if (options.auth === 'public') return publicHeaders(options.headers)
  if (needsSession(options)) {
    if (!credentialProvider.current) await awaitAuthInitialization()
    requireAccount()
  }
  return signedInHeaders(normalizeBearerToken(options.token), options.headers)
}

export async function apiRequest<Reply = unknown>(path: string, options: RequestOptions = {}): Promise<Reply> {
  if (isRealMode() && !originOf(AppConfig.apiBaseUrl)) {
    throw new ApiError(503, 'API_BACKEND_UNAVAILABLE', 'Real mode requires a valid API base URL in VITE_API_BASE_URL')
  }

  // With a session at hand nothing is awaited before the account is noted: the call belongs to whoever made it.
  if (needsSession(options) && !credentialProvider.current) await awaitAuthInitialization()
  const checkAccount = needsSession(options) ? watchAccount() : undefined

  const headers = await buildRequestHeaders(options)
  checkAccount?.()
  const reply = await exchange(path, headers, options)
  checkAccount?.()

  return readReply(reply, options.auth !== 'public') as Reply
}

function needsSession(options: RequestOptions): boolean {
  return isRealMode() && options.auth !== 'public' && !normalizeBearerToken(options.token)
}

function requireAccount(): HeaderMap {
  const account = credentialHeaders()
  if (account.Authorization) return account
  endSession()
  throw new ApiError(401, 'AUTH_REQUIRED', 'Authentication is required')
}

/** Notes who is signed in, and returns a check that fails once that is no longer so. */
function watchAccount(): () => void {
  const noted = requireAccount()
  return () => {
    const current = credentialHeaders()
    if (current.Authorization !== noted.Authorization || current.uid !== noted.uid) {
      throw new ApiError(0, 'AUTH_SESSION_CHANGED', '账号已切换，请重新操作')
    }
  }
}

function exchange(path: string, headers: HeaderMap, options: RequestOptions): Promise<HttpReply> {
  const { method = 'GET', timeout = AppConfig.timeout } = options
  const url = resolveRequestUrl(path, options.target)
  const startedAt = Date.now()
  const logTiming = (outcome: string) =>
    console.log(
      `[api-timing] ${method} ${path.split('?')[0]} ${Date.now() - startedAt}ms ${outcome}`,
      'at services/api/http',
    )

  return new Promise((resolve, reject) => {
    const guard = setTimeout(
      () => reject(new ApiError(0, 'NETWORK_TIMEOUT', 'Network request timed out')),
      timeout + GUARD_MARGIN_MS,
    )
    sendRequest({ url, method, headers, data: options.data, timeoutMs: timeout }).then(
      reply => {
        logTiming(`HTTP ${reply.status}`)
        clearTimeout(guard)
        resolve(reply)
      },
      (failure: unknown) => {
        logTiming(`ERR ${describeFailure(failure)}`)
        clearTimeout(guard)
        reject(new ApiError(0, 'NETWORK_ERROR', 'Network request failed', failure))
      },
    )
  })
}

function readReply(reply: HttpReply, requiresSignIn: boolean): unknown {
  const body = parseBody(reply.body)
  const status = requiresSignIn && isUnauthorizedBody(body) ? 401 : reply.status
  if (status >= 200 && status < 300) return body
  if (status === 401 && requiresSignIn) endSession()
  throw failureOfReply(status, body)
}

function endSession(): void {
  // The caller hears of its own failure; a sign-out that fails as well adds nothing to it.
  handleAuthFailure().catch(() => {})
}

function describeFailure(failure: unknown): string {
  return String(isRecord(failure) ? (failure.message ?? failure.errMsg) : failure)
}
