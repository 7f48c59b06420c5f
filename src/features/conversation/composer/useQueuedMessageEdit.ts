import { computed, shallowRef, watch, type Ref } from 'vue'
import { isClearRefusal } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { DeliveryMode, QueuedMessage } from '@/services/api/records/sessions'
import { ignore } from '@/utils/attempt'
import type { ChatFrame } from '../chat/useChatFrame'

interface KeptMessage {
  scopeKey: string
  message: QueuedMessage
  /** False when the call failed: the gateway may or may not have cancelled it. */
  isConfirmed: boolean
}

/** Takes a queued message back into the composer. One that cannot go there at once is kept for its conversation. */
export function useQueuedMessageEdit(frame: ChatFrame, deliveryMode: Ref<DeliveryMode>) {
  const { next, chatScopeKey, hasContent, showError } = frame
  const kept = shallowRef<KeptMessage[]>([])

  function isQueuedOrSent({ id, text }: QueuedMessage): boolean {
    const isQueued = next.snapshot?.queue?.messages.some(queued => queued.id === id && queued.status !== 'cancelled')
    return isQueued || next.turns.some(turn => turn.messages.some(({ content }) => content === text))
  }

  const cancelledMessage = computed(
    () =>
      kept.value.find(
        ({ scopeKey, message, isConfirmed }) =>
          scopeKey === chatScopeKey.value && (isConfirmed || !isQueuedOrSent(message)),
      )?.message,
  )

  const keptWithout = ({ id }: QueuedMessage) => kept.value.filter(({ message }) => message.id !== id)

  function putIntoComposer(message: QueuedMessage): void {
    next.setReferences({ workspace: message.workspace_references ?? [], assets: message.asset_references ?? [] })
    next.setDraft(message.text)
    // Without a run the switch is not shown, and "steer" could neither be sent nor changed.
    deliveryMode.value = next.running ? message.delivery_mode : 'queue'
    kept.value = keptWithout(message)
  }

  function restoreQueuedMessage(): void {
    if (!cancelledMessage.value || next.loading) return
    if (hasContent.value) return showError('请先处理当前草稿和引用，再恢复队列消息')
    putIntoComposer(cancelledMessage.value)
  }

  async function editQueuedMessage(message: QueuedMessage): Promise<void> {
    const sessionId = next.session?.id
    if (!sessionId) return
    if (hasContent.value) return showError('请先处理当前草稿和引用，再编辑队列消息')
    if (message.status !== 'pending' && message.status !== 'rejected') return

    await frame.runChatAction(async scope => {
      function keep(isConfirmed: boolean) {
        if (next.generation !== scope.generation) return
        kept.value = [...keptWithout(message), { scopeKey: scope.key, message, isConfirmed }]
      }

      try {
        await GatewayApi.sessions.cancelQueued(sessionId, message.id)
      } catch (failure) {
        // A refused cancel leaves the message on its way: offering it back would send it twice.
        if (!isClearRefusal(failure)) keep(false)
        if (frame.isChatScopeCurrent(scope)) await next.refreshSession(sessionId).catch(ignore)
        throw failure
      }

      const isCurrent = frame.isChatScopeCurrent(scope)
      if (isCurrent && !hasContent.value) putIntoComposer(message)
      else keep(true)
      if (isCurrent) await next.refreshSession(sessionId)
    })
  }

  watch(
    () => next.generation,
    () => (kept.value = []),
  )

  return { cancelledMessage, restoreQueuedMessage, editQueuedMessage }
}
