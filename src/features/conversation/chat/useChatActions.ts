import { readonly, ref, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { NextStore } from '@/stores/next'
import type { ChatScope, ChatScopeTools } from './chatScope'

/** One action at a time, and the one line that tells why an action was refused or has failed. */
export function useChatActions(next: NextStore, { pathKey, captureChatScope, isChatScopeCurrent }: ChatScopeTools) {
  const actionBusy = ref(false)
  const errorLine = ref('')
  let latestAction = 0

  function showError(text: string): void {
    errorLine.value = text
  }

  /** Never rejects. A request made while another action runs is ignored, not queued. */
  async function runChatAction(work: (scope: ChatScope) => unknown): Promise<void> {
    if (actionBusy.value || next.loading) return
    actionBusy.value = true
    errorLine.value = ''
    const scope = captureChatScope()
    const action = ++latestAction
    try {
      await work(scope)
    } catch (failure) {
      if (action === latestAction && isChatScopeCurrent(scope)) showError(failureText(failure, '操作失败，请重试'))
    } finally {
      if (action === latestAction) actionBusy.value = false
    }
  }

  watch([pathKey, () => next.generation], () => {
    latestAction++
    actionBusy.value = false
    errorLine.value = ''
  })

  return { actionBusy: readonly(actionBusy), errorLine: readonly(errorLine), showError, runChatAction }
}
