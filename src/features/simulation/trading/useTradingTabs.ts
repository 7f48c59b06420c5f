import { computed, reactive, ref, watch } from 'vue'
import { pageCountOf } from '@/utils/paging'
import { useLogs } from '../logs/useLogs'
import type { AccountScope } from '../state/accountScope'
import type { AccountFigures } from '../state/useAccountFigures'
import { useTabLoad, type LoadReason } from '../state/useTabLoad'
import type { TradingTable } from './tradingColumns'
import { ROWS_PER_PAGE, useRecords } from './useRecords'

type Section = 'trading' | 'performance'
export type TradingTab = TradingTable | 'logs' | 'source'

/** Which section and tab of the selected account are shown, and the rows of that tab. */
export function useTradingTabs(scope: AccountScope, positions: AccountFigures['positions']) {
  const section = ref<Section>('trading')
  /** Once shown, the performance is only hidden, and so keeps its range and its month. */
  const wasPerformanceShown = ref(false)
  const tab = ref<TradingTab>('positions')
  const page = ref(1)

  const tabLoad = useTabLoad(scope)
  const records = useRecords(tabLoad, page, () => (tab.value === 'orders' ? 'orders' : 'trades'))
  const logs = useLogs(tabLoad)

  const isLoading = computed(() => tabLoad.running.value === 'asked')
  // All positions come at once and are paged here.
  const total = computed(() => (tab.value === 'positions' ? positions.data.length : records.total))
  const pageCount = computed(() => pageCountOf(total.value, ROWS_PER_PAGE))
  const rows = computed(() =>
    tab.value === 'positions'
      ? positions.data.slice((page.value - 1) * ROWS_PER_PAGE, page.value * ROWS_PER_PAGE)
      : records.rows,
  )

  async function loadTradingTab(reason: LoadReason = 'asked') {
    if (section.value !== 'trading') return
    if (reason === 'poll' && tabLoad.running.value) return
    if (tab.value === 'logs') await logs.load(reason)
    else if (tab.value === 'orders' || tab.value === 'trades') await records.load(reason)
  }

  function showPage(wanted: number) {
    page.value = wanted
    return loadTradingTab()
  }

  /** The filters of the log outlast a change of tab; those of the tables do not. */
  function switchTradingTab(wanted: TradingTab) {
    tabLoad.cancel()
    records.clear()
    logs.clear()
    tab.value = wanted
    return showPage(1)
  }

  async function showSection(wanted: Section) {
    if (wanted === section.value) return
    tabLoad.cancel()
    section.value = wanted
    wasPerformanceShown.value ||= wanted === 'performance'
    await showPage(1)
  }

  watch(pageCount, count => {
    if (tab.value === 'positions') page.value = Math.min(page.value, count)
  })
  scope.onChange(() => {
    section.value = 'trading'
    wasPerformanceShown.value = false
    logs.forgetFilters()
    void switchTradingTab('positions')
  })

  return reactive({
    section,
    wasPerformanceShown,
    tab,
    page,
    pageCount,
    total,
    rows,
    records,
    logs,
    isLoading,
    error: tabLoad.error,
    loadTradingTab,
    showPage,
    switchTradingTab,
    showSection,
  })
}
