/*
 * Handles what the user does while the agent waits: answering its question or stopping the run.
 * Both act by emitting an event on the session, which is how the outcome reaches the run.
 * `openQuestion` guards against stale requests, and `answerOf` checks each answer against the
 * question's own options.
 */
import type { UserInputAnswer, UserInputQuestion, UserInputRequest } from '../../../src/services/api/records/sessions'
import { fieldsOf, integerField, invalid, textField } from '../../core/body'
import { Refusal } from '../../core/routes'
import type { Area } from '../area'
import { end } from '../script'
import type { Session } from '../state'

/**
 * An unknown id, a question already dealt with and an outdated version all give the same conflict,
 * because the optional chaining yields undefined for a missing request.
 */
function openQuestion(session: Session, id: string, version: number): UserInputRequest {
  const request = session.userInputs.find(held => held.id === id)
  if (request?.status !== 'pending' || request.version !== version) {
    throw new Refusal(409, 'user_input_conflict', '此选择已更新或处理')
  }
  return request
}

function answerOf(value: unknown, question: UserInputQuestion, maySkip: boolean): UserInputAnswer {
  const { selected_option_ids: chosen, custom_text = null, skipped } = fieldsOf(value, 'answers')
  // Each chosen id must belong to the question. For the market question `hs300` passes and `hs400`
  // is refused.
  if (!Array.isArray(chosen) || chosen.some(id => !question.options.some(option => option.id === id))) {
    throw invalid('selected_option_ids')
  }
  // Counts entries, not distinct ids, so naming the same option twice also fails on a
  // single-choice question.
  if (chosen.length > 1 && !question.multi_select) throw invalid('selected_option_ids')
  if (custom_text !== null && typeof custom_text !== 'string') throw invalid('custom_text')

  const answer = { selected_option_ids: chosen, custom_text }
  if (skipped === true && maySkip) return { ...answer, skipped }
  // Reached by a skip that is not allowed, or by an answer with no option and only blank text. An
  // answer with custom text and no option is accepted.
  if (skipped === true || (chosen.length === 0 && !custom_text?.trim())) throw invalid('answers')
  return answer
}

/** Answering the agent's questions, and stopping a run with or without one. */
export function serveQuestions({ routes, state, agent, ledger }: Area): void {
  ledger.addOnce('sessions/:id/user-inputs/:inputId/answer', (call, requestId) => {
    const session = state.sessionOf(call)
    const fields = fieldsOf(call.body)
    const asked = openQuestion(session, call.params.inputId, integerField(fields, 'version'))
    const given = fieldsOf(fields.answers, 'answers')
    // Goes through the questions asked, not the answers given, so surplus answers are dropped. The
    // full set is built before anything is emitted; one invalid answer leaves the whole request
    // pending.
    const answers = Object.fromEntries(
      asked.questions.map(question => [question.id, answerOf(given[question.id], question, asked.allow_skip === true)]),
    )

    // A new object, so the held request is not altered here. The change travels in the event.
    const request = { ...asked, status: 'answered', answers }
    agent.emit(session, { type: 'user_input_answered', user_input: request })
    ledger.effects.push({ requestId, kind: 'answer', sessionId: session.id, runId: asked.run_id })
    return { request, run_id: asked.run_id }
  })

  routes.add('POST', 'sessions/:id/abort', call => {
    const session = state.sessionOf(call)
    const fields = fieldsOf(call.body ?? {})
    // A stop that names a question is valid only while that question is open in that version. This
    // keeps a late click from cancelling a run that has already moved on.
    if (fields.user_input_id !== undefined) {
      openQuestion(session, textField(fields, 'user_input_id'), integerField(fields, 'version'))
    }
    // With no live run the request still succeeds, so stopping twice does no harm.
    if (session.activeRun) agent.emit(session, end('cancelled'))
    return {}
  })
}
