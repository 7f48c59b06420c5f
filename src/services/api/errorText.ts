import { isRecord, ownValue } from '@/utils/values'
import { ApiError } from './apiError'

/** Only the JavaScript engine throws these, and their messages mean nothing to the user. */
const ENGINE_ERRORS = [TypeError, RangeError, ReferenceError, SyntaxError, URIError]

const NO_CONNECTION = '网络连接失败，请检查网络后重试'
const NO_ANSWER = '请求超时，请稍后重试'

/** The request layer words its own failures in English, for the log. */
const ShownTexts: Record<string, string> = {
  'Network request failed': NO_CONNECTION,
  'Network request timed out': NO_ANSWER,
  'Request failed': '服务暂时不可用，请稍后重试',
  'Authentication is required': '登录已失效，请重新登录',
}

/** What the platform says of a call that got no reply, such as "request:fail timeout". */
const PLATFORM_FAILURE = /^(request|downloadFile|uploadFile):fail/

function isReadable(failure: unknown): failure is Error {
  return failure instanceof Error && !ENGINE_ERRORS.some(kind => failure instanceof kind)
}

function shownText(failure: Error): string {
  const cause = failure instanceof ApiError && isRecord(failure.details) ? failure.details.errMsg : failure.message
  if (typeof cause === 'string' && PLATFORM_FAILURE.test(cause)) {
    return /time ?out|timed.out/i.test(cause) ? NO_ANSWER : NO_CONNECTION
  }
  return ownValue(ShownTexts, failure.message) ?? failure.message
}

/** What to tell the user about a failure. */
export function errorText(error: unknown): string {
  return isReadable(error) ? shownText(error) : '请求失败，请重试'
}

/** The failure's own message where it has one, else the words that the screen has for this step. */
export function failureText(failure: unknown, fallback: string): string {
  return (isReadable(failure) && shownText(failure)) || fallback
}
