/*
 * Lets a conversation leave its straight line in two ways. Resend and retry cut the session's
 * turns at the chosen message and start a new run on a new path. Clone and fork leave the turns
 * alone and start an operation whose script creates a second session. Both routes validate first,
 * change the session only after the last check, then record an effect under the request id.
 */
import { fieldsOf, invalid, textField } from '../../core/body'
import { Refusal } from '../../core/routes'
import { requireSettled, type Area } from '../area'
import { started, type Script } from '../script'
import type { ConversationState, Session, Turn } from '../state'
import { submissionOf } from '../submission'

const TitleSuffixes = { clone: '（副本）', fork: '（分支）' }

/** The copy comes into being only when the run gets that far, so a stopped operation leaves nothing behind. */
function copyScript(state: ConversationState, source: Session, title: string, turns: Turn[]): Script {
  // The generator body runs as the run is played. Nothing behind the first `yield` happens until
  // the playback asks for the event after `started`, so a cancelled run creates no session.
  return function* () {
    yield { ...started(), beats: 15 }
    const copy = state.createSession(source.userId, title)
    // New turn objects and message arrays let either session add or replace entries without
    // touching the other. The message objects and runs inside are still shared. Ratings are not
    // carried over.
    copy.turns = turns.map(turn => ({ ...turn, messages: [...turn.messages], feedback: [] }))
    yield { type: 'command_result', target_session_id: copy.id }
  }
}

/** Leaving the straight line: a new path in the same session (edit, retry) or a new session (clone, fork). */
export function serveBranches({ state, agent, ledger, research }: Area): void {
  for (const kind of ['resend', 'retry'] as const) {
    ledger.addOnce(`sessions/:id/messages/:messageId/${kind}`, (call, requestId) => {
      const session = state.sessionOf(call)
      if ('delivery_mode' in fieldsOf(call.body)) throw invalid('delivery_mode')
      const submission = submissionOf(call, research)
      // Only the message that opens a turn can be resent or retried. The id of an answer, or of a
      // message on an abandoned path, ends in the refusal below.
      const index = session.turns.findIndex(turn => turn.messages[0].id === call.params.messageId)
      if (index < 0) throw new Refusal(409, 'message_not_editable', '这条消息不在当前对话中，或不能编辑')
      requireSettled(session)
      if (session.queue.length > 0) throw new Refusal(409, 'session_busy', '请先处理排队中的消息')

      // Drops the chosen turn as well as those after it, since the new run replaces it. Resending
      // the second of three turns gives index 1 and keeps one turn. This stands below the checks
      // so that a refused request leaves the session whole.
      session.turns = session.turns.slice(0, index)
      session.userInputs = []
      session.pathNumber += 1
      // Context jobs must name the current revision, so an `ensure` or `restore` request based on
      // the old path is now refused.
      session.contextRevision += 1
      const run = agent.startTurn(session, submission, { isRetry: kind === 'retry' })
      ledger.effects.push({ requestId, kind, sessionId: session.id, runId: run.id, text: submission.text })
      return { run_id: run.id }
    })
  }

  ledger.addOnce('sessions/:id/operations', (call, requestId) => {
    const session = state.sessionOf(call)
    const fields = fieldsOf(call.body)
    const { action } = fields
    if (action !== 'clone' && action !== 'fork') throw invalid('action')
    const turns = action === 'fork' ? turnsThrough(session, textField(fields, 'through_turn_id')) : session.turns
    requireSettled(session)

    const script = copyScript(state, session, session.title + TitleSuffixes[action], turns)
    // The response carries only the run id. The id of the new session arrives later, in the run's
    // `command_result` event.
    const run = agent.startOperation(session, { command: action, request_id: requestId }, script)
    ledger.effects.push({ requestId, kind: action, sessionId: session.id, runId: run.id })
    return { run_id: run.id }
  })
}

/**
 * Includes the named turn itself: with index 1 the result holds two turns. An id that is not on
 * the current path is refused.
 */
function turnsThrough(session: Session, turnId: string): Turn[] {
  const index = session.turns.findIndex(turn => turn.id === turnId)
  if (index < 0) throw new Refusal(404, 'turn_not_found', '对话轮次不存在')
  return session.turns.slice(0, index + 1)
}
