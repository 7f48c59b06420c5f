import { computed, ref, watch, type Ref } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { NextStore } from '@/stores/next'

interface Needs {
  isActive: Readonly<Ref<boolean>>
  isOperating: Readonly<Ref<boolean>>
  searchText: Readonly<Ref<string>>
}

/** Loads the next page of sessions. The outcome counts only for the list that asked. */
export function useSessionPaging(next: NextStore, { isActive, isOperating, searchText }: Needs) {
  const isLoading = ref(false)
  const error = ref('')
  let latestLoad = 0

  const canLoad = computed(() => {
    const isIdle = !isOperating.value && !isLoading.value && !error.value && !next.sessionsLoading
    const hasMore = next.hasMoreSessions && Boolean(next.sessionsCursor)
    return isActive.value && isIdle && hasMore && searchText.value === next.sessionQuery
  })

  async function loadMore() {
    if (!canLoad.value) return
    const load = ++latestLoad
    const cursor = next.sessionsCursor
    isLoading.value = true
    try {
      await next.loadMoreSessions()
    } catch (failure) {
      if (load === latestLoad && next.sessionsCursor === cursor) {
        error.value = failureText(failure, '会话加载失败，请重试')
      }
    } finally {
      if (load === latestLoad) isLoading.value = false
    }
  }

  function retry() {
    error.value = ''
    return loadMore()
  }

  watch(
    [isActive, searchText, () => next.generation, () => next.sessionsRequest, () => next.sessionQuery],
    () => {
      latestLoad++
      isLoading.value = false
      error.value = ''
    },
    { flush: 'sync' },
  )

  return { canLoad, isLoading, error, loadMore, retry }
}

export type SessionPaging = ReturnType<typeof useSessionPaging>
