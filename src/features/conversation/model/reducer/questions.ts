import { objectOrEmpty } from '@/utils/values'
import type { NumberedEvent, RunFold } from './runFold'

/** The agent's questions add no block: they only decide whether the run waits for the user. */
export function foldQuestion({ pendingQuestionIds, stages }: RunFold, event: NumberedEvent): void {
  const question = objectOrEmpty(event.user_input)
  if (typeof question.id === 'string') {
    if (question.status === 'pending') pendingQuestionIds.add(question.id)
    else pendingQuestionIds.delete(question.id)
  }

  const isJustAsked = event.type === 'user_input_requested' && !question.status
  if (pendingQuestionIds.size > 0 || isJustAsked) stages.enter('waiting_user_input', event.at)
  else if (event.type === 'user_input_delivered') stages.enter('waiting_model', event.at)
  else stages.stopWaitingForUser(event.at)
}
