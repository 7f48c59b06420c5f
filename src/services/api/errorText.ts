/** Only the engine throws these, and its words mean nothing to the user. */
const ENGINE_ERRORS = [TypeError, RangeError, ReferenceError, SyntaxError, URIError]

function isReadable(failure: unknown): failure is Error {
  return failure instanceof Error && !ENGINE_ERRORS.some(kind => failure instanceof kind)
}

/** What to tell the user about a failure. */
export function errorText(error: unknown): string {
  return isReadable(error) ? error.message : '请求失败，请重试'
}

/** The failure's own message where it has one, else the words that the screen has for this step. */
export function failureText(failure: unknown, fallback: string): string {
  return (isReadable(failure) && failure.message) || fallback
}
