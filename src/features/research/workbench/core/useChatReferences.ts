import type { AssetKind } from '@/services/api/records/references'
import type { Context } from './context'
import type { Actions } from './useActions'

interface Needs extends Context {
  actions: Actions
}

export type ChatReferences = ReturnType<typeof useChatReferences>

/** Hands a research object to the conversation. */
export function useChatReferences({ next, emit, actions }: Needs) {
  function referenceToChat(kind: AssetKind, id: string) {
    next.addReferences({ assets: [{ kind, id }] })
    emit('reference')
  }

  /** The store silently drops a message while it is busy. */
  function requireFreeChat() {
    if (next.busy || next.operationBusy || next.loading) throw new Error('当前消息正在发送，请稍后重试')
  }

  /** Queues a message about the object, and leaves the composer as it is. */
  async function askInChat(kind: AssetKind, id: string, message: string) {
    const { generation } = next
    const isSent = await actions.runAction(async inScope => {
      requireFreeChat()
      if (next.session) await inScope(next.refreshSession(next.session.id))
      requireFreeChat()
      // Outside the scope: the first message of a conversation creates it, which is a change of conversation.
      await next.send(message, 'queue', [{ kind, id }])
    })
    if (isSent && generation === next.generation) emit('reference')
  }

  return { referenceToChat, askInChat }
}
