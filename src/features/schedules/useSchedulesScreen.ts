import { computed, inject, type InjectionKey } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { useNextStore } from '@/stores/next'
import { useSectionVisit } from '@/stores/sectionVisit'
import { useScheduleEditor } from './form/useScheduleEditor'
import { useOccurrences } from './occurrences/useOccurrences'
import { useTaskActions } from './tasks/useTaskActions'
import { useTaskList } from './tasks/useTaskList'
import { useScheduleChanges } from './useScheduleChanges'

type SchedulesScreen = ReturnType<typeof createSchedulesScreen>

export const schedulesScreenKey: InjectionKey<SchedulesScreen> = Symbol('schedules')

/** For the components into which the screen is cut. */
export function useSchedulesScreen(): SchedulesScreen {
  return inject(schedulesScreenKey)!
}

/** The state of the schedules screen: joins the modules and holds what crosses them. */
export function createSchedulesScreen() {
  const next = useNextStore()
  const isPageVisible = usePageVisible()
  const isCurrent = computed(() => next.currentPage === 'schedules')
  const visit = useSectionVisit(() => isPageVisible.value && isCurrent.value)

  const changes = useScheduleChanges(visit)
  const list = useTaskList(visit, changes)
  const occurrences = useOccurrences(visit, changes)
  const actions = useTaskActions({ visit, changes, list, occurrences })
  const editor = useScheduleEditor(visit, changes, list)

  function startCreating() {
    if (changes.isBusy) return
    occurrences.hide()
    editor.open(null)
  }

  function readAgain() {
    changes.error = ''
    void (occurrences.isShown ? occurrences.show(occurrences.filter) : list.load())
  }

  visit.onStart(() => {
    void list.load()
    if (occurrences.isShown) void occurrences.reload()
  })

  return { isCurrent, isActive: visit.isActive, changes, list, occurrences, actions, editor, startCreating, readAgain }
}
