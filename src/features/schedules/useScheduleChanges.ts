import { computed, reactive, ref } from 'vue'
import { failureText } from '@/services/api/errorText'
import { useRequestGuard, type IsWanted } from '@/stores/requestGuard'
import type { SectionVisit } from '@/stores/sectionVisit'

export type ScheduleChanges = ReturnType<typeof useScheduleChanges>

/** One change at a time, and the two lines in which the screen tells how things went. */
export function useScheduleChanges(visit: SectionVisit) {
  // A change outlasts the visit: a user who looks at something else meanwhile is told the outcome on their return.
  const guard = useRequestGuard()
  const isBusy = ref(false)
  const notice = ref('')
  const changeError = ref('')
  /** Each reading clears it, also the one on the user's return, which must leave the outcome of a change. */
  const readError = ref('')

  const error = computed({
    get: () => changeError.value || readError.value,
    set(text) {
      changeError.value = text
      readError.value = ''
    },
  })

  function clearMessages() {
    error.value = ''
    notice.value = ''
  }

  async function run(change: (isWanted: IsWanted) => Promise<void>): Promise<void> {
    if (isBusy.value) return
    const isWanted = guard.capture()
    isBusy.value = true
    clearMessages()
    try {
      await change(isWanted)
    } catch (failure) {
      if (isWanted()) error.value = failureText(failure, '定时任务操作失败')
    } finally {
      if (isWanted()) isBusy.value = false
    }
  }

  visit.onAccountChange(() => {
    guard.cancel()
    isBusy.value = false
    clearMessages()
  })

  return reactive({ isBusy, error, readError, notice, run })
}
