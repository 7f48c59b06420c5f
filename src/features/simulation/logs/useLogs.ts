/*
 * Holds the log list of one account and asks for its pages through the tab's loader. An empty
 * `lastId` asks for the newest lines, any other for the page after that entry, and the reply is
 * joined to the list accordingly. Applying filters empties the list before loading, so lines found
 * under different filters are not mixed.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { isSameData } from '@/utils/sameData'
import type { LoadReason, TabLoad } from '../state/useTabLoad'
import { LOG_PAGE_SIZE, readLogPage, withNewestPage, withOlderPage, type LogList } from './logEntries'

const NO_LOGS: LogList = { entries: [], cursor: '' }
const NO_FILTERS = { levels: '', date: '', content: '' }

/** The log of the selected account, with its filters. */
export function useLogs(tabLoad: TabLoad) {
  const list = shallowRef(NO_LOGS)
  const expandedKeys = ref(new Set<string>())
  /** As applied. A poll must not go by what is still being typed. */
  const filters = shallowRef(NO_FILTERS)
  const contentInput = ref('')
  const downloadRange = ref('today')

  // Text still being typed counts too, before it is applied.
  const hasFilters = computed(() => contentInput.value !== '' || Object.values(filters.value).some(Boolean))

  function request(reason: LoadReason, lastId: string) {
    const { levels, date, content } = filters.value
    return tabLoad.run({
      name: 'logs',
      query: { count: LOG_PAGE_SIZE, levels, content, startDate: date, endDate: date, lastId },
      reason,
      take(reply) {
        // The list is read when the reply is taken, not when the request starts, so the page joins
        // whatever is there by then.
        const joined = (lastId ? withOlderPage : withNewestPage)(list.value, readLogPage(reply, lastId))
        // Keeping the old object when nothing is new spares a shallowRef update after an idle
        // poll.
        if (!isSameData(joined, list.value)) list.value = joined
      },
    })
  }

  const load = (reason: LoadReason) => request(reason, '')

  async function loadOlder() {
    // An asked load already running blocks this one; a poll does not.
    if (list.value.cursor && tabLoad.running.value !== 'asked') await request('asked', list.value.cursor)
  }

  function clear() {
    list.value = NO_LOGS
    expandedKeys.value.clear()
  }

  function applyFilters(changes: { levels?: string; date?: string } = {}) {
    contentInput.value = contentInput.value.trim()
    filters.value = { ...filters.value, ...changes, content: contentInput.value }
    // Must precede the load: an empty list takes over the new page together with its cursor.
    clear()
    return load('asked')
  }

  function leaveContentInput() {
    // The trimmed text is compared, so added blanks alone cause no load.
    if (contentInput.value.trim() !== filters.value.content) void applyFilters()
  }

  // Neither loads nor clears the list; clearFilters adds both.
  function forgetFilters() {
    contentInput.value = ''
    filters.value = NO_FILTERS
  }

  function clearFilters() {
    forgetFilters()
    return applyFilters()
  }

  function toggle(key: string) {
    // `delete` returns false when the key was not there, which means the entry was closed.
    if (!expandedKeys.value.delete(key)) expandedKeys.value.add(key)
  }

  return reactive({
    list,
    expandedKeys,
    filters,
    contentInput,
    downloadRange,
    hasFilters,
    load,
    loadOlder,
    clear,
    applyFilters,
    leaveContentInput,
    forgetFilters,
    clearFilters,
    toggle,
  })
}
