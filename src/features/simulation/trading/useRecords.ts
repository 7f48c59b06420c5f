/*
 * Holds the rows, total and filters of the orders or trades tab and loads them a page at a time
 * through `tabLoad`. `page` belongs to the caller but is also written here, when filters are
 * applied or the page lies past the end.
 */
import { computed, reactive, ref, shallowRef, type Ref } from 'vue'
import { pageCountOf } from '@/utils/paging'
import { isSameData } from '@/utils/sameData'
import type { UnknownRecord } from '@/utils/values'
import { itemsOf, totalOf } from '../api/records'
import type { LoadReason, TabLoad } from '../state/useTabLoad'

export const ROWS_PER_PAGE = 20

/** One page of the orders or of the trades, with their filters. */
export function useRecords(tabLoad: TabLoad, page: Ref<number>, name: () => 'orders' | 'trades') {
  const rows = shallowRef<UnknownRecord[]>([])
  const total = ref(0)
  const symbolInput = ref('')
  const symbolFilter = ref('')
  /** A state's code as text. "0" is a valid code. */
  const statusFilter = ref('')
  // The query that the present rows answered; `fail` compares against it.
  let queryOfRows: object | undefined

  const hasFilters = computed(() => symbolFilter.value !== '' || statusFilter.value !== '')

  async function load(reason: LoadReason): Promise<void> {
    const query = {
      scope: 'all',
      skip: ROWS_PER_PAGE * (page.value - 1),
      count: ROWS_PER_PAGE,
      symbol: symbolFilter.value,
      status: statusFilter.value,
    }

    function take(reply: UnknownRecord) {
      const items = itemsOf(reply)
      total.value = totalOf(reply)
      const lastPage = pageCountOf(total.value, ROWS_PER_PAGE)
      // The list may have shrunk: with 41 records left, page 5 becomes page 3 and is asked for
      // again, and this reply's rows are dropped.
      if (page.value > lastPage) {
        page.value = lastPage
        return void load('asked')
      }
      queryOfRows = query
      // Equal data keeps the old array, so a poll without news triggers no update.
      if (!isSameData(items, rows.value)) rows.value = items
    }

    // The rows stay while the next ones load, but must not pass for those of a page or a filter that failed.
    function fail() {
      if (!isSameData(query, queryOfRows)) rows.value = []
    }

    await tabLoad.run({ name: name(), query, reason, take, fail })
  }

  function applyFilters(status = statusFilter.value) {
    symbolFilter.value = symbolInput.value.trim()
    statusFilter.value = status
    page.value = 1
    return load('asked')
  }

  // Emptying the field applies at once; other text waits until the field is left or the filters
  // are applied.
  function typeSymbol(text: string) {
    symbolInput.value = text
    if (text === '') leaveSymbolInput()
  }

  function leaveSymbolInput() {
    if (symbolInput.value.trim() !== symbolFilter.value) void applyFilters()
  }

  function clear() {
    rows.value = []
    total.value = 0
    symbolInput.value = symbolFilter.value = statusFilter.value = ''
  }

  return reactive({
    rows,
    total,
    symbolInput,
    statusFilter,
    hasFilters,
    load,
    applyFilters,
    typeSymbol,
    leaveSymbolInput,
    clear,
  })
}
