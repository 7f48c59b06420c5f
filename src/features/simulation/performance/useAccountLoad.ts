import { ref, shallowRef, watch } from 'vue'
import { usePollingWhile } from '@/components/timing/usePolling'
import { errorText } from '@/services/api/errorText'
import { useRequestGuard } from '@/stores/requestGuard'
import { isSameData } from '@/utils/sameData'

/** The account that the tab is about. */
export interface TabScope {
  accountId(): string
  /** The tab can be seen and has an account. */
  isLive(): boolean
  isRunning(): boolean
}

interface LoadOptions {
  /** What the value is of, beside the account. When it changes, the value on the screen is no longer true. */
  subject?: () => unknown
  /** When it changes, the value is read again and stays on the screen meanwhile. */
  reloadOn?: () => unknown
  /** While the account runs. */
  pollMs?: number
}

/** One thing that the tab reads of its account, whenever it comes into view. What was read stays while it is hidden. */
export function useAccountLoad<Value>(scope: TabScope, read: () => Promise<Value>, options: LoadOptions) {
  const { subject = () => null, reloadOn = () => null, pollMs = null } = options
  const guard = useRequestGuard(scope.accountId, scope.isLive, subject)
  const value = shallowRef<Value | null>(null)
  const isLoading = ref(false)
  const error = ref('')

  /** Shows no sign of work: a poll must not make buttons and notices blink. */
  async function refresh() {
    const isWanted = guard.begin()
    try {
      const fresh = await read()
      if (!isWanted()) return
      if (!isSameData(fresh, value.value)) value.value = fresh
      error.value = ''
    } catch (failure) {
      if (isWanted()) error.value = errorText(failure)
    } finally {
      if (isWanted()) isLoading.value = false
    }
  }

  function load() {
    isLoading.value = scope.isLive()
    if (!scope.isLive()) return
    error.value = ''
    void refresh()
    poller.restart()
  }

  const poller = usePollingWhile(() => scope.isLive() && scope.isRunning(), refresh, {
    pauseMs: () => pollMs,
    startsWithPause: true,
  })

  watch(
    [scope.accountId, subject],
    () => {
      value.value = null
      error.value = ''
    },
    { flush: 'sync' },
  )
  watch([scope.accountId, scope.isLive, subject, reloadOn], load, { immediate: true })

  return { value, isLoading, error, load }
}
