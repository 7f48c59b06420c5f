import { reactive, ref, shallowRef } from 'vue'
import { ApiError } from '@/services/api/apiError'
import { failureText } from '@/services/api/errorText'
import type { ChannelTarget, Schedule } from '@/services/api/records/schedules'
import type { SectionVisit } from '@/stores/sectionVisit'
import { fetchSchedules, fetchTargets } from '../scheduleReplies'
import type { ScheduleChanges } from '../useScheduleChanges'

export type TaskList = ReturnType<typeof useTaskList>

/** The user's tasks, and beside them the state of the channels that they may deliver to. */
export function useTaskList(visit: SectionVisit, changes: ScheduleChanges) {
  const listGuard = visit.createGuard()
  const targetsGuard = visit.createGuard()
  const tasks = shallowRef<Schedule[]>([])
  const targets = shallowRef<ChannelTarget[]>([])
  // From the start, or the empty state would flash before the first load.
  const isLoading = ref(true)
  const targetsError = ref('')

  async function loadTargets(): Promise<void> {
    if (!visit.isActive.value) return
    const isWanted = targetsGuard.begin()
    const loaded = await fetchTargets().catch(() => null)
    if (!isWanted()) return
    if (loaded) targets.value = loaded
    targetsError.value = loaded ? '' : '渠道状态读取失败，可刷新重试；已有任务仍可查看。'
  }

  /** A failure becomes the screen's error. Answers whether the tasks were read. */
  async function load(): Promise<boolean> {
    if (!visit.isActive.value) return false
    const isWanted = listGuard.begin()
    isLoading.value = true
    changes.readError = ''
    void loadTargets()
    try {
      const loaded = await fetchSchedules()
      if (isWanted()) tasks.value = loaded
      return isWanted()
    } catch (failure) {
      if (isWanted()) changes.readError = failureText(failure, '定时任务读取失败')
      return false
    } finally {
      if (isWanted()) isLoading.value = false
    }
  }

  function applyChange(changed: Schedule[]) {
    tasks.value = changed
    // A load that set out before the change would bring the old task back, so it begins anew.
    if (isLoading.value) void load()
  }

  /** Reads what the task has become when a change was refused because its version is outdated. */
  async function findAfterConflict(id: string, failure: unknown): Promise<Schedule | undefined> {
    const isOutdated = failure instanceof ApiError && failure.status === 409
    return isOutdated && (await load()) ? find(id) : undefined
  }

  const find = (id?: string) => tasks.value.find(task => task.id === id)
  const replace = (changed: Schedule) => applyChange(tasks.value.map(task => (task.id === changed.id ? changed : task)))
  const remove = (id: string) => applyChange(tasks.value.filter(task => task.id !== id))

  visit.onEnd(() => (isLoading.value = false))
  visit.onAccountChange(() => {
    tasks.value = []
    targets.value = []
    targetsError.value = ''
  })

  const state = { tasks, targets, isLoading, targetsError }
  return reactive({ ...state, load, loadTargets, find, findAfterConflict, replace, remove })
}
