import { readonly, ref } from 'vue'
import { usePolling } from './usePolling'

/** The time in ms, for elapsed times and countdowns. It stands still while hidden or inactive, and catches up at once. */
export function useClock(tickMs: number, active: () => boolean = () => true) {
  const now = ref(Date.now())
  usePolling(() => (now.value = Date.now()), { pauseMs: tickMs, active })
  return readonly(now)
}
