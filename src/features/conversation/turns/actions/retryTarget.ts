import { runIdOf, type RunRecord } from '@/services/api/records/runs'
import type { MessageRecord, TurnRecord } from '@/services/api/records/sessions'
import { isNonBlankText, recordsIn } from '@/utils/values'
import { runIdsOf } from '../views/runBlocks'

const rootOf = (run: RunRecord) => run.root_turn_id || runIdOf(run)

/** In order, those that steered a run included. */
export function userMessagesIn(turns: readonly TurnRecord[]): MessageRecord[] {
  return turns.flatMap(turn => recordsIn(turn.messages)).filter(message => message.role === 'user')
}

/** The message that a retry would send again: the one that began the last run, when that run has failed. */
export function retryTargetIn(turns: readonly TurnRecord[]): MessageRecord | undefined {
  const runs = turns.flatMap(turn => turn.runs)
  const last = runs[runs.length - 1]
  if (last?.status !== 'failed' || last.command || last.inherited_partial) return undefined

  const group = new Set(runs.filter(run => rootOf(run) === rootOf(last)).flatMap(runIdsOf))
  const isOfGroup = (message?: MessageRecord) => group.has(message?.run_id ?? '')
  const messages = userMessagesIn(turns)
  if (!isOfGroup(messages[messages.length - 1])) return undefined
  return messages.find(
    message => isOfGroup(message) && message.delivery_mode !== 'steer' && isNonBlankText(message.content),
  )
}
