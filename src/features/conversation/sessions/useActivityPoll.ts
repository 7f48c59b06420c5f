import { onScopeDispose, ref, watch, type Ref } from 'vue'
import type { NextStore } from '@/stores/next'
import { ignore } from '@/utils/attempt'
import { localDate } from './sessionGroups'

/** From the end of one refresh to the start of the next, so that they never overlap. */
const POLL_PAUSE_MS = 5_000

/** Keeps the running and unread marks current while the list is in sight, and with them the date that is "today". */
export function useActivityPoll(next: NextStore, isActive: Readonly<Ref<boolean>>) {
  const today = ref(localDate(Date.now()))
  let currentPoll = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastRefresh: Promise<void> = Promise.resolve()

  async function refresh(poll: number) {
    const isWanted = () => poll === currentPoll && isActive.value
    await lastRefresh
    if (!isWanted()) return

    today.value = localDate(Date.now())
    lastRefresh = next.refreshSessionActivities(isWanted).catch(ignore)
    await lastRefresh
    if (isWanted()) timer = setTimeout(() => refresh(poll), POLL_PAUSE_MS)
  }

  function stop() {
    clearTimeout(timer)
    currentPoll++
  }

  watch(
    [isActive, () => next.generation],
    () => {
      stop()
      if (isActive.value) void refresh(currentPoll)
    },
    { immediate: true },
  )
  onScopeDispose(stop)

  return { today }
}
