import { computed } from 'vue'
import type { NextStore } from '@/stores/next'

/** The conversation that an asynchronous step was started for. */
export interface ChatScope {
  key: string
  revision: string
  generation: number
  sessionGeneration: number
  navigationGeneration: number
}

export function useChatScope(next: NextStore) {
  const chatScopeKey = computed(() =>
    JSON.stringify([next.generation, next.conversationKey, next.session?.current_path_id ?? null]),
  )
  const suggestionScopeKey = computed(() =>
    JSON.stringify([chatScopeKey.value, next.sessionGeneration, next.session?.path_revision ?? '', next.currentPage]),
  )
  const pathKey = computed(() => JSON.stringify([next.pathKey, next.snapshot?.session.path_revision]))

  const currentRevision = () => next.snapshot?.session.path_revision ?? next.session?.path_revision ?? ''

  function captureChatScope(): ChatScope {
    const { generation, sessionGeneration, navigationGeneration } = next
    return { key: chatScopeKey.value, revision: currentRevision(), generation, sessionGeneration, navigationGeneration }
  }

  function isChatScopeCurrent(scope: ChatScope): boolean {
    return (
      scope.key === chatScopeKey.value &&
      scope.revision === currentRevision() &&
      scope.sessionGeneration === next.sessionGeneration &&
      scope.navigationGeneration === next.navigationGeneration
    )
  }

  return {
    /** Names the conversation that a piece of state belongs to. */
    chatScopeKey,
    /** Changes also with every visit, path revision and section. */
    suggestionScopeKey,
    /** Changes with the session, its path or the path's revision: whatever was kept about the turns is void then. */
    pathKey,
    captureChatScope,
    isChatScopeCurrent,
  }
}

export type ChatScopeTools = ReturnType<typeof useChatScope>
