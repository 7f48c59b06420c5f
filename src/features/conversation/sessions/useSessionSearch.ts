import { onScopeDispose, ref, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { NextStore } from '@/stores/next'
import { noteUser, type ListStatus } from './useListStatus'

export const MAX_SEARCH_LENGTH = 200
const TYPING_PAUSE_MS = 250

export function useSessionSearch(next: NextStore, status: ListStatus) {
  const text = ref(next.sessionQuery)
  const isOpen = ref(text.value !== '')
  let pendingSearch: ReturnType<typeof setTimeout> | undefined

  function cancelPendingSearch() {
    clearTimeout(pendingSearch)
  }

  async function searchNow() {
    cancelPendingSearch()
    const isSameUser = noteUser(next)
    status.error.value = ''
    try {
      await next.refreshSessions(text.value)
    } catch (failure) {
      if (isSameUser()) status.error.value = failureText(failure, '会话搜索失败，请重试')
    }
  }

  function type(entered: string) {
    text.value = entered.slice(0, MAX_SEARCH_LENGTH)
    cancelPendingSearch()
    if (text.value !== next.sessionQuery) pendingSearch = setTimeout(searchNow, TYPING_PAUSE_MS)
  }

  function clear() {
    text.value = ''
    void searchNow()
  }

  function open() {
    isOpen.value = true
  }

  function dismiss() {
    isOpen.value = false
    clear()
  }

  function closeIfBlank() {
    if (!text.value.trim()) isOpen.value = false
  }

  watch(
    () => next.generation,
    () => {
      cancelPendingSearch()
      text.value = ''
      isOpen.value = false
    },
  )
  onScopeDispose(cancelPendingSearch)

  return { text, isOpen, open, type, searchNow, clear, dismiss, closeIfBlank }
}
