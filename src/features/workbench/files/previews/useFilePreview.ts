/*
 * Loads one page of the current tab's file, as a plain preview or as a sorted and filtered sheet,
 * and holds it with the query the controls show. Page changes, sheet switches, filter edits and
 * reloads pass through `load`, which moves `query` ahead at once and replaces `content` and `page`
 * only when the reply is still wanted. A failure puts `query` back to what `page` holds. The
 * request guard, keyed on the store's generation and the tab's id, decides whether a reply still
 * counts.
 */
import { reactive, ref, shallowRef } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { FilePreview, SheetFilter } from '@/services/api/records/workspaceFiles'
import { useRequestGuard } from '@/stores/requestGuard'
import type { PanelContext } from '../panel/context'
import { isSpreadsheetPath, pageSizeOfPath } from './previewPages'

export const NO_SORT = -1
export const FILTER_LIMIT = 16

interface SheetQuery {
  headerRow: boolean
  sortColumn: number
  sortDirection: 'asc' | 'desc'
  filters: SheetFilter[]
}

interface Page {
  offset: number
  sheet: number
  query: SheetQuery
}

const PLAIN_QUERY: SheetQuery = { headerRow: false, sortColumn: NO_SORT, sortDirection: 'asc', filters: [] }

function fetchPage(path: string, { offset, sheet, query }: Page, revision?: string): Promise<FilePreview> {
  const limit = pageSizeOfPath(path)
  // Other files take neither query nor revision, so sorting and filters have no effect on them.
  if (!isSpreadsheetPath(path)) return GatewayApi.workspace.preview(path, offset, limit, sheet)

  const { headerRow, sortColumn, sortDirection, filters } = query
  const sort = sortColumn === NO_SORT ? undefined : { column: sortColumn, direction: sortDirection }
  const request = { path, sheet, offset, limit, header_row: headerRow, revision, sort, filters }
  return GatewayApi.workspace.sheetPreview(request)
}

export type Preview = ReturnType<typeof useFilePreview>

/** The one page of the current tab's file that the gateway has rendered. */
export function useFilePreview({ next, view, actions }: PanelContext) {
  const content = shallowRef<FilePreview | null>(null)
  /** What `content` shows. */
  const page = shallowRef<Page>({ offset: 0, sheet: 0, query: PLAIN_QUERY })
  /** What the controls show: ahead of `page` while a load runs. */
  const query = shallowRef(PLAIN_QUERY)
  const isLoading = ref(false)
  const newFilter = ref<SheetFilter>({ column: 0, operator: 'contains', value: '' })
  const guard = useRequestGuard(
    () => next.generation,
    () => view.currentTab?.id,
  )

  function reset() {
    guard.cancel()
    isLoading.value = false
    content.value = null
    // The last chosen direction outlives a reset; filters, sort column and header row do not.
    query.value = { ...PLAIN_QUERY, sortDirection: query.value.sortDirection }
    page.value = { offset: 0, sheet: 0, query: query.value }
  }

  /** True when the page is shown. */
  async function load(wanted: Page, revision: string | undefined, onFailure?: (failure: unknown) => void) {
    const path = view.currentTab?.path
    if (!path) return false
    const isWanted = guard.begin()
    isLoading.value = true
    // Set before the request, so a second change made during the load builds on this one.
    query.value = wanted.query
    try {
      const reply = await fetchPage(path, wanted, revision)
      if (!isWanted()) return false
      content.value = reply
      // The reply's offset and sheet win over the requested ones, so paging goes on from what is
      // really shown.
      page.value = { ...wanted, offset: reply.offset ?? wanted.offset, sheet: reply.sheet_index ?? wanted.sheet }
      return true
    } catch (failure) {
      if (!isWanted()) return false
      // The old rows stay, and the controls must not claim a filter or an order that those do not have.
      query.value = page.value.query
      onFailure?.(failure)
      return false
    } finally {
      // A superseded load must leave the flag alone, as it now belongs to the load that replaced
      // it.
      if (isWanted()) isLoading.value = false
    }
  }

  function restart(): Promise<boolean> {
    // Comes first, as `page.value` on the next line must already be the first page of sheet 0.
    reset()
    return load(page.value, undefined, actions.showFailure)
  }

  /** The file has changed, so the revision on screen is not sent. A failure is not told: the poll tries again. */
  async function refresh(offset: number): Promise<boolean> {
    return !isLoading.value && load({ ...page.value, offset }, undefined)
  }

  function showPage(offset: number, changes: Partial<SheetQuery> = {}, sheet = page.value.sheet): Promise<boolean> {
    actions.error = ''
    return load({ offset, sheet, query: { ...query.value, ...changes } }, content.value?.revision, actions.showFailure)
  }

  // A column has at most one filter: with filters on 0 and 2, a new one on 2 gives the old 0 and
  // the new 2.
  const filtersBeside = (column: number) => query.value.filters.filter(filter => filter.column !== column)

  actions.onAccountChange(reset)

  return reactive({
    content,
    page,
    query,
    isLoading,
    newFilter,
    reset,
    restart,
    refresh,
    showPage,
    // Filters and sorting name columns by number, which mean something else on another sheet. The
    // header row setting carries over.
    showSheet: (sheet: number) => showPage(0, { filters: [], sortColumn: NO_SORT }, sheet),
    addFilter: () => showPage(0, { filters: [...filtersBeside(newFilter.value.column), { ...newFilter.value }] }),
    removeFilter: (column: number) => showPage(0, { filters: filtersBeside(column) }),
  })
}
