/*
 * Offers the queued messages of the current session and the actions on them. An action goes to the
 * gateway first and then refreshes the store, so nothing is edited locally. Steering has stricter
 * conditions than the other actions, since it feeds a message into the run that is active.
 */
import { computed } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { QueuedMessage } from '@/services/api/records/sessions'
import type { ChatFrame } from '../chat/useChatFrame'

/** The messages that wait for the running turn to end. The list changes only through a refreshed snapshot. */
export function useQueueActions(frame: ChatFrame) {
  const { next, actionBusy, contextBlocked, contextWorking, runChatAction } = frame

  // An empty queue is given as null, so callers need only one test.
  const queue = computed(() => (next.session && next.snapshot?.queue?.messages.length ? next.snapshot.queue : null))
  const isActionDisabled = computed(() => next.loading || actionBusy.value)
  const isSteerDisabled = computed(
    () =>
      isActionDisabled.value ||
      next.userInputDeliveryBlocked ||
      next.operationBusy ||
      contextBlocked.value ||
      contextWorking.value,
  )

  function canSteer({ status, delivery_mode, source }: QueuedMessage): boolean {
    // Scheduled messages cannot be steered, nor those already being handled or delivered in
    // another mode.
    const isWaiting = status === 'pending' && delivery_mode === 'queue' && source !== 'schedule'
    return isWaiting && Boolean(queue.value?.active_run_id) && !isSteerDisabled.value
  }

  async function runQueueAction(message: QueuedMessage | null, action: 'steer' | 'cancel' | 'resume'): Promise<void> {
    const sessionId = next.session?.id
    // Steering is checked again at the moment of the action, because the run may have ended since
    // the button was drawn.
    if (!sessionId || (action === 'steer' && !(message && canSteer(message)))) return

    await runChatAction(async scope => {
      const { sessions } = GatewayApi
      if (!message) await sessions.resumeQueue(sessionId)
      else await (action === 'steer' ? sessions.steerQueued : sessions.cancelQueued)(sessionId, message.id)
      // The request has been carried out either way, but a chat opened in the meantime must not be
      // refreshed on its behalf.
      if (scope.key !== frame.chatScopeKey.value) return
      // A steering message leaves the queue for the running turn, which only a reload of the turns shows.
      await (action === 'steer' ? next.refreshAfterRun(sessionId, scope.generation) : next.refreshSession(sessionId))
    })
  }

  return {
    queue,
    isSteerDisabled,
    isActionDisabled,
    runQueueAction,
  }
}
