import { ref, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { NextStore } from '@/stores/next'

/** Taken before a wait and asked after it: false once the user has signed out or changed. */
export function noteUser(next: NextStore): () => boolean {
  const { generation } = next
  return () => next.generation === generation
}

/** The list's error line, and the runner that lets one operation go at a time. */
export function useListStatus(next: NextStore) {
  const error = ref('')
  const isOperating = ref(false)

  /** An operation asked for while another runs is dropped. */
  async function run(operation: (isSameUser: () => boolean) => Promise<void>): Promise<void> {
    if (isOperating.value) return
    const isSameUser = noteUser(next)
    isOperating.value = true
    error.value = ''
    try {
      await operation(isSameUser)
    } catch (failure) {
      if (isSameUser()) error.value = failureText(failure, '会话操作失败，请重试')
    } finally {
      if (isSameUser()) isOperating.value = false
    }
  }

  watch(
    () => next.generation,
    () => {
      error.value = ''
      isOperating.value = false
    },
  )

  return { error, isOperating, run }
}

export type ListStatus = ReturnType<typeof useListStatus>
