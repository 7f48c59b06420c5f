import { onScopeDispose } from 'vue'

/** Does the work once nothing has restarted the wait for `delayMs`. */
export function useDelay(work: () => unknown, delayMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined

  function cancel() {
    clearTimeout(timer)
  }

  function restart() {
    cancel()
    timer = setTimeout(work, delayMs)
  }

  onScopeDispose(cancel)
  return { restart, cancel }
}
