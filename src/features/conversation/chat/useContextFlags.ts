import { computed, readonly, ref, shallowRef, watch } from 'vue'
import type { SessionContext } from '@/services/api/records/sessions'
import type { NextStore } from '@/stores/next'

const BlockingStates: readonly string[] = ['recovering', 'recovery_required', 'unavailable']

export function isBlockingContextState(state: string | undefined): boolean {
  return state !== undefined && BlockingStates.includes(state)
}

/** What the context panel has reported. Until it reports, the session's own record decides. */
export function useContextFlags(next: NextStore) {
  const reported = shallowRef<SessionContext | null>(null)
  const contextWorking = ref(false)
  const contextBlocked = computed(() => isBlockingContextState((reported.value ?? next.session?.native_context)?.state))

  // The panel goes with the session and then reports no more: a blocked session must not block the next new one.
  watch(
    [() => next.generation, () => next.session === null],
    () => {
      reported.value = null
      contextWorking.value = false
    },
    { flush: 'sync' },
  )

  return {
    contextBlocked,
    contextWorking: readonly(contextWorking),
    reportContext: (context: SessionContext | null) => void (reported.value = context),
    reportContextWorking: (isWorking: boolean) => void (contextWorking.value = isWorking),
  }
}
