/** What may be done with a message of a turn. */
import { isTerminalRunStatus } from '@/services/api/records/runs'
import type { Feedback, MessageRecord } from '@/services/api/records/sessions'
import { recordsIn } from '@/utils/values'
import { isSummaryAnswer } from './answers'
import { isOrdinaryRun } from './runBlocks'
import { runOfMessage, type TurnView } from './turnView'

export type Rating = 'up' | 'down'

interface MessageOffer {
  copyText: string
  time: string
  canEdit: boolean
  canRate: boolean
  canFork: boolean
  hasCosts: boolean
}

/** Nothing for a message that shows no actions. */
export function offerFor(turn: TurnView, message: MessageRecord, latestUserId?: string): MessageOffer | undefined {
  const run = runOfMessage(turn, message)

  if (message.role === 'user') {
    if (message.run_id && !isTerminalRunStatus(run?.status)) return undefined
    const mayBeEditable = message.can_edit === true || message.edit_capability_state === 'unverified'
    return {
      copyText: message.content,
      time: message.created_at ?? '',
      canEdit: message.id === latestUserId && mayBeEditable,
      canRate: false,
      canFork: false,
      hasCosts: false,
    }
  }

  if (message.id !== turn.lastAnswerId || run?.inherited_partial) return undefined
  const isCompleted = run?.status === 'completed'
  const hasCosts = isCompleted && isOrdinaryRun(run)
  return {
    copyText: turn.answerContent,
    time: run?.finished_at || message.created_at || '',
    canEdit: false,
    canRate: isCompleted && !isSummaryAnswer(message),
    canFork: hasCosts && !isSummaryAnswer(message),
    hasCosts,
  }
}

/** A rating belongs to the message's run; only a message without one is rated by itself. */
export function ratingOf(feedback: readonly Feedback[] | undefined, message: MessageRecord): Rating | undefined {
  const key = message.run_id || message.id
  const given = recordsIn(feedback).filter(entry => (entry.run_id || entry.message_id) === key)
  return given.pop()?.rating ?? undefined
}
