import { isNonBlankText, isRecord } from '@/utils/values'
import { ApiError } from '../apiError'
import { figure, shaped, text } from '../shape'

/** The envelope of every reply of the account service. A refusal comes with HTTP 200 and is told by `code`. */
const envelopeOf = shaped<{ code?: string | number | null; message?: string | null; data?: unknown }>({
  code: figure,
  message: text,
})

/** The reply's `data`. Every refusal throws with status 401, whatever its cause. */
export function unwrapAccountReply(reply: unknown, fallbackCode: string): unknown {
  const envelope = envelopeOf(reply) ?? {}
  const code = String(envelope.code ?? '')
  if (code === '200' || code === '0') return envelope.data
  throw new ApiError(401, code || fallbackCode, envelope.message || '认证请求未通过', reply)
}

export function extractAccessToken(data: unknown): string {
  const token = isRecord(data) ? (data.token ?? data.accessToken ?? data.access_token) : data
  if (!isNonBlankText(token)) throw new ApiError(502, 'AUTH_INVALID_RESPONSE', '登录服务未返回有效会话')
  return token.trim()
}
