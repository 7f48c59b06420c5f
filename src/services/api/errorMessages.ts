import { isNonBlankText, ownValue } from '@/utils/values'
import { GenericFailureMessage, RunErrorMessages, RunNotStartedMessages } from './errorTables'

export * from './errorTables'
export { adjustBalanceMessage, ApiErrorMessages } from './replyMessages'

/** The message of a failed run. The server's own text shows only when it names no code and the caller allows it. */
export function runErrorMessage(run: { error_code?: unknown; error?: unknown }, allowRunText = false): string {
  const code = typeof run.error_code === 'string' ? run.error_code : ''
  const stopped = ownValue(RunErrorMessages, code)
  if (stopped) {
    // The code is the same for both wordings; only the run's text tells them apart.
    const notStarted = ownValue(RunNotStartedMessages, code)
    return notStarted && run.error === notStarted ? notStarted : stopped
  }
  return code === '' && allowRunText && isNonBlankText(run.error) ? run.error : GenericFailureMessage
}
