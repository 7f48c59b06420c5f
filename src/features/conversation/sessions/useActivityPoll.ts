import { ref, watch, type Ref } from 'vue'
import { usePollingWhile } from '@/components/timing/usePolling'
import type { NextStore } from '@/stores/next'
import { ignore } from '@/utils/attempt'
import { localDate } from './sessionGroups'

const POLL_PAUSE_MS = 5_000

/** Keeps the running and unread marks current while the list is in sight, and with them the date that is "today". */
export function useActivityPoll(next: NextStore, isActive: Readonly<Ref<boolean>>) {
  const today = ref(localDate(Date.now()))
  let lastRefresh: Promise<void> = Promise.resolve()

  async function refresh(isWanted: () => boolean) {
    // One refresh is many requests; that of an earlier visit must not run beside this one.
    await lastRefresh
    if (!isWanted()) return

    today.value = localDate(Date.now())
    lastRefresh = next.refreshSessionActivities(isWanted).catch(ignore)
    await lastRefresh
  }

  const poller = usePollingWhile(() => isActive.value, refresh, { pauseMs: POLL_PAUSE_MS })
  watch(() => next.generation, poller.restart)

  return { today }
}
