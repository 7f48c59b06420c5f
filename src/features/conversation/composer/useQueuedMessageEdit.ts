import { computed, shallowRef, watch, type Ref } from 'vue'
import { isClearRefusal } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { DeliveryMode, QueuedMessage } from '@/services/api/records/sessions'
import { ignore } from '@/utils/attempt'
import type { ChatFrame } from '../chat/useChatFrame'
import { readKeptMessages, saveKeptMessages, type KeptMessage, type Namesakes } from './keptMessages'

function without({ id }: QueuedMessage, messages: KeptMessage[]): KeptMessage[] {
  return messages.filter(({ message }) => message.id !== id)
}

/** Takes a queued message back into the composer. One that cannot go there at once is kept for its conversation. */
export function useQueuedMessageEdit(frame: ChatFrame, deliveryMode: Ref<DeliveryMode>) {
  const { next, hasContent, showError } = frame
  const kept = shallowRef<KeptMessage[]>([])

  const isQueued = (id: string) =>
    next.snapshot?.queue?.messages.some(queued => queued.id === id && queued.status !== 'cancelled')

  function sentSince(ordinal: number, text: string): string[] {
    const messages = next.turns.filter(turn => turn.ordinal >= ordinal).flatMap(turn => turn.messages)
    return messages.filter(({ role, content }) => role === 'user' && content === text).map(({ id }) => id)
  }

  function namesakesOf({ id, text }: QueuedMessage): Namesakes {
    const ordinal = next.turns[next.turns.length - 1]?.ordinal ?? 0
    const queued = next.snapshot?.queue?.messages.filter(other => other.text === text && other.id !== id) ?? []
    return { ordinal, sentIds: sentSince(ordinal, text), queuedIds: queued.map(other => other.id) }
  }

  /** More messages with its text have gone out than left the queue beside it. */
  function isSent({ message, namesakes }: KeptMessage): boolean {
    const { ordinal, sentIds, queuedIds } = namesakes
    const sent = sentSince(ordinal, message.text).filter(id => !sentIds.includes(id))
    return sent.length > queuedIds.filter(id => !isQueued(id)).length
  }

  const keptHere = computed(() => kept.value.filter(entry => entry.conversationKey === next.conversationKey))
  const cancelledMessage = computed(
    () => keptHere.value.find(entry => entry.isConfirmed || (!isQueued(entry.message.id) && !isSent(entry)))?.message,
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
      const entry = { conversationKey: sessionId, message, isConfirmed: false, namesakes: namesakesOf(message) }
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
    () => keptHere.value.filter(entry => !entry.isConfirmed && isSent(entry)),
    sent => sent.forEach(({ message }) => forget(message)),
  )

  return { cancelledMessage, restoreQueuedMessage, editQueuedMessage }
}
