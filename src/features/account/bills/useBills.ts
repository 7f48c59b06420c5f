/*
 * Keeps a cursor-paged list of bills in step with a filter that may change while a reply is under
 * way. Reading from the start, reading further and narrowing the filter all meet in one loader,
 * where a guard drops replies that are no longer wanted. The filter changes at once, but the rows
 * follow only when a reply arrives.
 */
import { reactive, ref, shallowRef } from 'vue'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { BillingEntry } from '@/services/api/records/billing'
import type { SectionVisit } from '@/stores/sectionVisit'
import { createCursorTrail, mergeById } from '@/utils/paging'

/** Dates are "YYYY-MM-DD", or empty for no bound. */
interface BillFilter {
  category: string
  date_from: string
  date_to: string
}

const FAILED = '账单读取失败，请重试'

/** The bills of one category and range of dates, page by page. */
export function useBills(visit: SectionVisit) {
  const guard = visit.createGuard()
  const advance = createCursorTrail()
  const filter = shallowRef<BillFilter>({ category: 'all', date_from: '', date_to: '' })
  const entries = shallowRef<BillingEntry[]>([])
  const nextCursor = ref('')
  const isLoading = ref(true)
  const error = ref('')
  /** The filter to which the rows and the cursor belong. */
  let shownFilter = ''

  async function loadPage(before: string, fallback: string): Promise<void> {
    const isWanted = guard.begin()
    const askedFilter = JSON.stringify(filter.value)
    // A cursor of the old filter must not page through the new one, and an empty cursor also keeps
    // loadMore from asking. With an unchanged filter the cursor stays, so a failed reload leaves
    // the list usable.
    if (askedFilter !== shownFilter) nextCursor.value = ''
    isLoading.value = true
    error.value = ''
    try {
      const reply = await GatewayApi.profile.bills({ ...filter.value, before })
      if (!isWanted()) return
      const page = reply.entries
      entries.value = mergeById(before ? [...entries.value, ...page] : page)
      nextCursor.value = advance(before, reply.next_cursor)
      shownFilter = askedFilter
    } catch (failure) {
      if (!isWanted()) return
      error.value = failureText(failure, fallback)
      // Rows of the previous filter would otherwise stand under the new one. After a failed reload
      // of the same filter they stay.
      if (askedFilter !== shownFilter) entries.value = []
    } finally {
      if (isWanted()) isLoading.value = false
    }
  }

  const reload = (fallback = FAILED) => loadPage('', fallback)

  async function loadMore(): Promise<void> {
    if (nextCursor.value && !isLoading.value) await loadPage(nextCursor.value, FAILED)
  }

  function narrow(change: Partial<BillFilter>): Promise<void> {
    filter.value = { ...filter.value, ...change }
    return reload()
  }

  visit.onAccountChange(() => {
    entries.value = []
    nextCursor.value = ''
  })

  return reactive({ filter, entries, nextCursor, isLoading, error, reload, loadMore, narrow })
}
