import { computed, ref } from 'vue'
import { usePollingWhile } from '@/components/timing/usePolling'

const TICK_MS = 1_000

/** The server's time in ms. A device's clock may be minutes off, which a countdown would show. */
export function useServerClock(isTicking: () => boolean) {
  const deviceNow = ref(Date.now())
  const skewMs = ref(0)
  const ticker = usePollingWhile(isTicking, () => (deviceNow.value = Date.now()), { pauseMs: TICK_MS })

  /** Without a time, the difference known so far holds. */
  function setTo(serverTime: number | undefined) {
    ticker.restart()
    deviceNow.value = Date.now()
    if (serverTime !== undefined) skewMs.value = serverTime - deviceNow.value
  }

  return {
    /** For the screen: it moves once a second. */
    shownNow: computed(() => deviceNow.value + skewMs.value),
    exactNow: () => Date.now() + skewMs.value,
    setTo,
    reset: () => setTo(Date.now()),
  }
}
