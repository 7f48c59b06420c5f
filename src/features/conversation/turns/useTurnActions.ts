import { computed } from 'vue'
import { errorText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { Feedback, MessageRecord, TurnRecord } from '@/services/api/records/sessions'
import type { SessionOperationAction } from '@/stores/next/types'
import type { ChatFrame } from '../chat/useChatFrame'
import type { Reference } from '../model/referenceLinks'
import { useProcessPages } from './actions/useProcessPages'
import { useResending, type EnsureContext } from './actions/useResending'
import { ratingOf, type Rating } from './views/messageRules'

/** What the user can do to the turns of the open conversation, and when. */
export function useTurnActions(frame: ChatFrame, ensureContext: EnsureContext) {
  const { next, actionBusy, contextBlocked, contextWorking, runChatAction } = frame
  const { isOccupied, ...resending } = useResending(frame, ensureContext)

  const isHeldUp = computed(() => actionBusy.value || next.busy || contextBlocked.value || contextWorking.value)
  const isRetryDisabled = computed(() => isHeldUp.value || isOccupied.value)

  async function startSessionOperation(action: SessionOperationAction, throughTurnId?: string): Promise<void> {
    if (!next.session) return
    if (contextBlocked.value) return frame.showError('会话上下文恢复完成后才能执行此操作')
    await runChatAction(() =>
      next.startSessionOperation(action, throughTurnId).catch(failure => {
        // A failure that the operation's status line shows needs no error line right above it.
        if (next.sessionOperation?.error !== errorText(failure)) throw failure
      }),
    )
  }

  /** Choosing the given rating again takes it back. */
  async function rate(turn: TurnRecord, message: MessageRecord, chosen: Rating): Promise<void> {
    const sessionId = next.session?.id
    if (!sessionId) return
    const rating = ratingOf(turn.feedback, message) === chosen ? null : chosen
    const feedback: Feedback = message.run_id ? { run_id: message.run_id, rating } : { message_id: message.id, rating }

    await runChatAction(async scope => {
      await GatewayApi.sessions.feedback(sessionId, feedback)
      if (scope.key === frame.chatScopeKey.value) next.setFeedback(feedback)
    })
  }

  return {
    ...resending,
    ...useProcessPages(frame),
    isEditDisabled: computed(() => isHeldUp.value || next.loading),
    isRetryDisabled,
    isForkDisabled: computed(() => isRetryDisabled.value || next.operationBusy || next.userInputDeliveryBlocked),
    startSessionOperation,
    rate,
    openReference: (reference: Reference) => runChatAction(() => next.openReference(reference)),
  }
}

export type TurnActions = ReturnType<typeof useTurnActions>
