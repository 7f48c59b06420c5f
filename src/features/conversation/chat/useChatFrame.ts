import { computed, inject, provide, type InjectionKey } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { useNextStore } from '@/stores/next'
import { useChatScope } from './chatScope'
import { useChatActions } from './useChatActions'
import { useContextFlags } from './useContextFlags'
import { useStopRequest } from './useStopRequest'

function createChatFrame(isCovered: () => boolean) {
  const next = useNextStore()
  const scope = useChatScope(next)
  const pageVisible = usePageVisible()
  const covered = computed(isCovered)

  return {
    next,
    ...scope,
    ...useChatActions(next, scope),
    ...useContextFlags(next),
    ...useStopRequest(next, scope.suggestionScopeKey),
    /** Something lies over the chat, or another section is shown. */
    covered,
    pageVisible,
    /** The user can see the chat now. */
    isShown: computed(() => !covered.value && pageVisible.value && next.currentPage === 'chat'),
    currentModel: computed(() => next.models.find(({ id }) => id === next.config.model_id)),
    /** The composer holds text or references. */
    hasContent: computed(
      () => next.draft.trim() !== '' || next.workspaceReferences.length > 0 || next.assetReferences.length > 0,
    ),
  }
}

/** What every part of the chat shares: the scope, the action runner, the error line and a few flags. */
export type ChatFrame = ReturnType<typeof createChatFrame>

const ChatFrameKey: InjectionKey<ChatFrame> = Symbol('chat frame')

export function provideChatFrame(isCovered: () => boolean): ChatFrame {
  const frame = createChatFrame(isCovered)
  provide(ChatFrameKey, frame)
  return frame
}

/** For the components inside the chat. */
export function useChatFrame(): ChatFrame {
  const frame = inject(ChatFrameKey)
  if (!frame) throw new Error('useChatFrame needs a chat around it')
  return frame
}
