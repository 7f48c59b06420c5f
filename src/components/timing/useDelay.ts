import { onScopeDispose } from 'vue'

/** Does the work once nothing has restarted the wait for `delayMs`. */
export function useDelay(work: () => unknown, delayMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isDisposed = false

  function cancel() {
    clearTimeout(timer)
  }

  function restart() {
    cancel()
    // A reply that comes after the screen has gone may still ask for a next time.
    if (!isDisposed) timer = setTimeout(work, delayMs)
  }

  onScopeDispose(() => {
    isDisposed = true
    cancel()
  })
  return { restart, cancel }
}
