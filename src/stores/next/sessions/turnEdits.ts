import { runIdOf } from '@/services/api/records/runs'
import type { Feedback, SessionContext, TurnRecord } from '@/services/api/records/sessions'
import { isSameData } from '@/utils/sameData'
import type { NextState } from '../state'

type Capabilities = NonNullable<SessionContext['messages']>

function withCapabilities(turn: TurnRecord, capabilities: Map<string, Capabilities[number]>): TurnRecord {
  if (!turn.messages.some(({ id }) => capabilities.has(id))) return turn
  const messages = turn.messages.map(message => ({ ...message, ...capabilities.get(message.id) }))
  return isSameData(messages, turn.messages) ? turn : { ...turn, messages }
}

const ratedIdOf = (feedback: Feedback) => feedback.run_id || feedback.message_id

function withFeedback(turn: TurnRecord, feedback: Feedback): TurnRecord {
  const ratedId = ratedIdOf(feedback)
  const hasRatedRun = turn.runs.some(run => runIdOf(run) === ratedId)
  if (!hasRatedRun && !turn.messages.some(message => message.run_id === ratedId || message.id === ratedId)) return turn
  const others = (turn.feedback ?? []).filter(earlier => ratedIdOf(earlier) !== ratedId)
  return { ...turn, feedback: [...others, { ...feedback }] }
}

/** What screens learn about the open session by calls of their own. Untouched turns stay the same objects. */
export function useTurnEdits(state: NextState) {
  /** Also tells each loaded message whether it can be edited. */
  function setSessionContext(context: SessionContext): void {
    if (!state.session) return
    const { revision, reason, recovery_notice, messages = [] } = context
    const known = state.session.native_context
    state.session.native_context = { ...known, state: context.state, revision, reason, recovery_notice }
    if (state.snapshot) state.snapshot.context = context

    const capabilities = new Map(messages.map(entry => [entry.id, entry]))
    const turns = state.turns.map(turn => withCapabilities(turn, capabilities))
    if (turns.some((turn, index) => turn !== state.turns[index])) state.turns = turns
  }

  /** Takes a rating that the gateway has accepted. */
  function setFeedback(feedback: Feedback): void {
    state.turns = state.turns.map(turn => withFeedback(turn, feedback))
  }

  return { setSessionContext, setFeedback }
}
