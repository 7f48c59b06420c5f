/*
 * Holds the pages of execution records, for one task or for all. Opening and paging go through
 * loadForUser, which gives way to a load under way, while reload calls loadPage directly and takes
 * over from it. Loads share one guard, and only a load that is still wanted may write the records,
 * the filter, the cursor or the error. A delivery retry runs through changes.run and then
 * refreshes the records if they are shown.
 */
import { reactive, ref, shallowRef } from 'vue'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ScheduleOccurrence } from '@/services/api/records/schedules'
import type { SectionVisit } from '@/stores/sectionVisit'
import { createCursorTrail, mergeById } from '@/utils/paging'
import { fetchOccurrences } from '../scheduleReplies'
import type { ScheduleChanges } from '../useScheduleChanges'

export type Occurrences = ReturnType<typeof useOccurrences>

/** The execution records. They take the place of the task list only once they have arrived. */
export function useOccurrences(visit: SectionVisit, changes: ScheduleChanges) {
  const guard = visit.createGuard()
  const advance = createCursorTrail()
  const isShown = ref(false)
  const records = shallowRef<ScheduleOccurrence[]>([])
  /** The task whose records these are; empty for all. */
  const filter = ref('')
  const nextCursor = ref('')
  const isLoading = ref(false)

  async function loadPage(scheduleId: string, cursor: string): Promise<void> {
    if (!visit.isActive.value) return
    const isWanted = guard.begin()
    isLoading.value = true
    try {
      const page = await fetchOccurrences(scheduleId, cursor)
      if (!isWanted()) return
      isShown.value = true
      // Set together with the records, so that a failed load for another task leaves the old
      // records under their own filter.
      filter.value = scheduleId
      // Without a cursor the page replaces the records; with one it is added to them, and repeated
      // ids are merged.
      records.value = mergeById(cursor ? [...records.value, ...page.occurrences] : page.occurrences)
      nextCursor.value = advance(cursor, page.next_cursor)
    } catch (failure) {
      if (isWanted()) changes.readError = failureText(failure, '读取执行记录失败，请重试。')
    } finally {
      // An overtaken load leaves the flag alone, because it now belongs to the newer load.
      if (isWanted()) isLoading.value = false
    }
  }

  async function loadForUser(scheduleId: string, cursor: string): Promise<void> {
    if (isLoading.value) return
    changes.error = ''
    await loadPage(scheduleId, cursor)
  }

  const show = (scheduleId = '') => loadForUser(scheduleId, '')
  const loadMore = () => nextCursor.value && loadForUser(filter.value, nextCursor.value)
  /** After a change: it replaces a load that is under way. */
  const reload = (scheduleId = filter.value) => loadPage(scheduleId, '')

  function hide() {
    guard.cancel()
    // The cancelled load will not reset this itself, and loadForUser turns away while it is true.
    isLoading.value = false
    isShown.value = false
    filter.value = ''
  }

  function retryDelivery(occurrenceId: string, provider: string) {
    return changes.run(async isWanted => {
      await GatewayApi.schedules.retryDelivery(occurrenceId, provider)
      if (!isWanted()) return
      changes.notice = '投递重试已提交'
      if (isShown.value) await reload()
    })
  }

  visit.onEnd(() => (isLoading.value = false))
  visit.onAccountChange(() => {
    hide()
    records.value = []
    nextCursor.value = ''
  })

  return reactive({ isShown, records, filter, nextCursor, isLoading, show, loadMore, reload, hide, retryDelivery })
}
