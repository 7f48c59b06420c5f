import { computed, shallowRef, watch, type Ref } from 'vue'
import { isClearRefusal } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { DeliveryMode, QueuedMessage } from '@/services/api/records/sessions'
import { ignore } from '@/utils/attempt'
import type { ChatFrame } from '../chat/useChatFrame'
import { readKeptMessages, saveKeptMessages, type KeptMessage } from './keptMessages'

function without({ id }: QueuedMessage, messages: KeptMessage[]): KeptMessage[] {
  return messages.filter(({ message }) => message.id !== id)
}

/** Takes a queued message back into the composer. One that cannot go there at once is kept for its conversation. */
export function useQueuedMessageEdit(frame: ChatFrame, deliveryMode: Ref<DeliveryMode>) {
  const { next, hasContent, showError } = frame
  const kept = shallowRef<KeptMessage[]>([])

  const isQueued = ({ id }: QueuedMessage) =>
    next.snapshot?.queue?.messages.some(queued => queued.id === id && queued.status !== 'cancelled')
  const isSent = ({ text }: QueuedMessage) =>
    next.turns.some(turn => turn.messages.some(({ content }) => content === text))

  const keptHere = computed(() => kept.value.filter(entry => entry.conversationKey === next.conversationKey))
  const cancelledMessage = computed(
    () =>
      keptHere.value.find(({ message, isConfirmed }) => isConfirmed || (!isQueued(message) && !isSent(message)))
        ?.message,
  )

  /** The storage is read again, as another browser tab may keep messages too. */
  function save(entry: KeptMessage): void {
    saveKeptMessages(next.userId, [...without(entry.message, readKeptMessages(next.userId)), entry])
  }

  function forget(message: QueuedMessage): void {
    kept.value = without(message, kept.value)
    saveKeptMessages(next.userId, without(message, readKeptMessages(next.userId)))
  }

  function putIntoComposer(message: QueuedMessage): void {
    next.setReferences({ workspace: message.workspace_references ?? [], assets: message.asset_references ?? [] })
    next.setDraft(message.text)
    // Without a run the switch is not shown, and "steer" could neither be sent nor changed.
    deliveryMode.value = next.running ? message.delivery_mode : 'queue'
    // A draft is otherwise saved a moment later, and an app closed in between would have the message nowhere.
    next.persistWorkspace()
    forget(message)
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
      const entry = { conversationKey: sessionId, message, isConfirmed: false }
      function keep(isConfirmed: boolean) {
        if (next.generation !== scope.generation) return
        kept.value = [...without(message, kept.value), { ...entry, isConfirmed }]
        save({ ...entry, isConfirmed })
      }

      // Once the gateway has acted, an app that was closed meanwhile holds the only copy.
      const wasKept = kept.value.some(({ message: { id } }) => id === message.id)
      if (!wasKept) save(entry)
      try {
        await GatewayApi.sessions.cancelQueued(sessionId, message.id)
      } catch (failure) {
        // A refused cancel leaves the message on its way: offering it back would send it twice.
        if (!isClearRefusal(failure)) keep(false)
        else if (!wasKept) forget(message)
        if (frame.isChatScopeCurrent(scope)) await next.refreshSession(sessionId).catch(ignore)
        throw failure
      }

      const isCurrent = frame.isChatScopeCurrent(scope)
      if (isCurrent && !hasContent.value) putIntoComposer(message)
      else keep(true)
      if (isCurrent) await next.refreshSession(sessionId)
    })
  }

  watch([() => next.userId, () => next.generation], () => (kept.value = readKeptMessages(next.userId)), {
    immediate: true,
  })

  // It went out after all. Later its turn may not be among the loaded ones, and it would be offered again.
  watch(
    () => keptHere.value.filter(({ message, isConfirmed }) => !isConfirmed && isSent(message)),
    sent => sent.forEach(({ message }) => forget(message)),
  )

  return { cancelledMessage, restoreQueuedMessage, editQueuedMessage }
}
