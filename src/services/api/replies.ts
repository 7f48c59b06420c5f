/** How the body of a reply is read, and how a failed one becomes an `ApiError`. */
import { isNonBlankText, isRecord, ownValue, textOf } from '@/utils/values'
import { ApiError } from './apiError'
import { adjustBalanceMessage, ApiErrorMessages } from './httpErrorMessages'

/** JSON where it is JSON; any other text is handed on as it came. */
export function parseBody(body: unknown): unknown {
  if (!isNonBlankText(body)) return body
  try {
    return JSON.parse(body.trim())
  } catch {
    return body
  }
}

/** Some services reject a credential inside a reply with status 200. */
export function isUnauthorizedBody(body: unknown): boolean {
  if (!isRecord(body)) return false
  // In a factor or a strategy, `code` is the user's own source text, which may well read "401".
  const isAsset = body.id !== undefined || body.source_revision !== undefined
  return (!isAsset && readsAs(body.code, '401')) || readsAs(body.msgKey, 'COMMON_UNAUTHORIZED')
}

export function failureOfReply(status: number, body: unknown): ApiError {
  const told = toldFailure(body)
  const code = told.code ?? `HTTP_${status}`
  const message = ownValue(ApiErrorMessages, code) ?? told.message ?? 'Request failed'
  return new ApiError(status, code, adjustBalanceMessage(message, code), body)
}

/** Whether the body tells of a failure in the gateway's form. The pages of firewalls and proxies do not. */
export function isGatewayFailure(body: unknown): boolean {
  const { code, message } = toldFailure(body)
  return code !== undefined || message !== undefined
}

function toldFailure(body: unknown): { code?: string; message?: string } {
  if (!isRecord(body)) return {}
  const error = isRecord(body.error) ? body.error : body
  const code = textOf(error.code)
  const message = textOf(error.message)
  if (code !== undefined || message !== undefined) return { code, message }

  const { detail } = error
  if (Array.isArray(detail))
    return { message: (textOf(detail.find(isRecord)?.msg) ?? firstMessage(detail)) || undefined }
  if (isRecord(detail))
    return { code: textOf(detail.code), message: textOf(detail.message) ?? firstMessage(detail.errors) }
  return { message: textOf(detail) }
}

function firstMessage(list: unknown): string | undefined {
  if (!Array.isArray(list)) return undefined
  return list
    .filter(isRecord)
    .map(entry => entry.message)
    .find(isNonBlankText)
}

function readsAs(value: unknown, text: string): boolean {
  return (typeof value === 'string' || typeof value === 'number') && String(value) === text
}
