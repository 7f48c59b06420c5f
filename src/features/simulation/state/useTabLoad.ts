import { ref } from 'vue'
import { errorText } from '@/services/api/errorText'
import type { Query } from '@/services/api/operations/calls'
import type { UnknownRecord } from '@/utils/values'
import { SimulationAccountsApi } from '../api/accountsApi'
import type { AccountScope } from './accountScope'

/** A poll shows no sign of itself, and leaves an error in place until it knows better. */
export type LoadReason = 'asked' | 'poll'

interface TabRequest {
  name: 'orders' | 'trades' | 'logs'
  query: Query
  reason: LoadReason
  take(reply: UnknownRecord): void
  fail?(): void
}

export type TabLoad = ReturnType<typeof useTabLoad>

/** The one load that the trading tabs have between them: the newest replaces any other. */
export function useTabLoad(scope: AccountScope) {
  const guard = scope.createGuard()
  const running = ref<LoadReason | null>(null)
  const error = ref('')

  async function run({ name, query, reason, take, fail }: TabRequest) {
    // A filter is also applied when its field loses the focus, as it does when the app is left.
    if (!scope.canLoad()) return
    const isWanted = guard.begin()
    running.value = reason
    if (reason === 'asked') error.value = ''
    try {
      const reply = await SimulationAccountsApi.resource(scope.id.value, name, query)
      if (!isWanted()) return
      error.value = ''
      take(reply)
    } catch (failure) {
      if (!isWanted()) return
      error.value = errorText(failure)
      fail?.()
    }
    if (isWanted()) running.value = null
  }

  function cancel() {
    guard.cancel()
    running.value = null
    error.value = ''
  }

  scope.onInterrupt(() => (running.value = null))

  return { running, error, run, cancel }
}
