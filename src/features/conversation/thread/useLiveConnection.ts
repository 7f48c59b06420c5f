/*
 * Turns the realtime client's state and the store's last realtime error into a notice for the
 * user, and resumes a dropped connection. State changes arrive through a listener that also clears
 * the stored error on success. Resuming happens on request, or by itself when the chat comes back
 * into view during a run.
 */
import { computed, onScopeDispose, ref, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import type { RealtimeState } from '@/services/realtime/types'
import { ignore } from '@/utils/attempt'
import type { ChatFrame } from '../chat/useChatFrame'

/** A refused credential leads to the sign-in page; reconnecting would not help. */
const SIGN_IN_ERROR = /登录|认证|auth|forbidden/i

export function connectionNoticeFor(error: string | null, state: RealtimeState): string {
  if (!error || SIGN_IN_ERROR.test(error)) return ''
  if (error === '实时服务暂不可用' && ['reconnecting', 'error', 'disconnected'].includes(state)) {
    return '实时服务暂不可用，当前进度尚未同步。'
  }
  return state === 'error' ? '实时进度暂不可用，请重试连接。' : ''
}

/** Tells when a live run's progress does not arrive, and takes the connection up again. */
export function useLiveConnection({ next, pageVisible, captureChatScope, isChatScopeCurrent }: ChatFrame) {
  const state = ref(realtimeClient.state)
  const isResuming = ref(false)
  const isInView = computed(() => next.currentPage === 'chat' && pageVisible.value)

  async function reconnect(): Promise<void> {
    if (isResuming.value) return
    isResuming.value = true
    // The failure is swallowed so that the flag below is reset after a failed attempt too.
    await realtimeClient.resume().catch(ignore)
    isResuming.value = false
  }

  function resumeOnReturn(): void {
    // The watcher fires on leaving the view as well, and this line lets only a return through.
    if (!isInView.value || !next.running || state.value !== 'disconnected') return
    const scope = captureChatScope()
    realtimeClient.resume().catch(failure => {
      // The user may have switched chats while the attempt ran; its failure must not show up in
      // another one.
      if (isChatScopeCurrent(scope) && isInView.value && next.running)
        next.setRealtimeError(failureText(failure, '实时连接失败'))
    })
  }

  onScopeDispose(
    realtimeClient.onState(current => {
      state.value = current
      if (current === 'connected' && next.initialized && next.userId) next.setRealtimeError(null)
    }),
  )
  watch(isInView, resumeOnReturn)

  return {
    notice: computed(() => (next.running ? connectionNoticeFor(next.realtimeError, state.value) : '')),
    isReconnecting: computed(() => isResuming.value || state.value === 'connecting'),
    reconnect,
  }
}
