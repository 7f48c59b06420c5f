import { reactive, ref } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { IsWanted } from '@/stores/requestGuard'
import type { SectionVisit } from '@/stores/sectionVisit'

export type ScheduleChanges = ReturnType<typeof useScheduleChanges>

/** One change at a time, and the two lines in which the screen tells how things went. */
export function useScheduleChanges(visit: SectionVisit) {
  const guard = visit.createGuard()
  const isBusy = ref(false)
  const error = ref('')
  const notice = ref('')

  function clearMessages() {
    error.value = ''
    notice.value = ''
  }

  async function run(change: (isWanted: IsWanted) => Promise<void>): Promise<void> {
    if (isBusy.value || !visit.isActive.value) return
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

  visit.onEnd(() => (isBusy.value = false))
  visit.onAccountChange(clearMessages)

  return reactive({ isBusy, error, notice, run })
}
