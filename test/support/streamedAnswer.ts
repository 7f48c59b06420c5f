import { MAIN_ROUTE } from '@test/harness/builds'
import { started } from '../../gateway/conversation/script'
import type { Gateway } from '../../gateway/index'

export const chatRouteOf = (sessionId: string) => `${MAIN_ROUTE}?section=chat&session_id=${sessionId}`

/** Starts a run whose answer the caller writes piece by piece. It holds every other run of the gateway. */
export function beginAnswer({ conversation }: Gateway, sessionId: string) {
  conversation.pause()
  conversation.scriptNextRun([started(), { type: 'assistant_message_start' }])
  conversation.sendFromElsewhere(sessionId, '写一份长报告')
  conversation.stepUntil('assistant_message_start')
  return {
    write: (delta: string) => conversation.emit(sessionId, { type: 'text_delta', content_index: 0, delta }),
    finish() {
      conversation.emit(sessionId, { type: 'assistant_message_end', stop_reason: 'stop' })
      conversation.resume()
    },
  }
}
