import { computed, shallowRef, type Ref } from 'vue'
import type { NextStore } from '@/stores/next'

interface StopRequest {
  scopeKey: string
  runId: string | null
}

/** The gateway accepts a stop before the run has ended: the chat is "stopping" until that run is gone. */
export function useStopRequest(next: NextStore, scopeKey: Readonly<Ref<string>>) {
  const request = shallowRef<StopRequest | null>(null)

  const canStop = computed(
    () => next.session !== null && (next.running || next.userInputDeliveryBlocked) && !next.operationBusy,
  )
  const stopping = computed(
    () => canStop.value && request.value?.scopeKey === scopeKey.value && request.value.runId === next.currentRunId,
  )

  async function requestStop(): Promise<void> {
    const own = { scopeKey: scopeKey.value, runId: next.currentRunId }
    const forget = () => void (request.value === own && (request.value = null))
    request.value = own
    try {
      await next.stop()
    } catch (failure) {
      forget()
      throw failure
    }
    if (!own.runId) forget()
  }

  return { canStop, stopping, requestStop }
}
