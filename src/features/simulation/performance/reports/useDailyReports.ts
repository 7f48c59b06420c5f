/*
 * Loads the daily reports of an account page by page and downloads them as a file. The page number
 * drives the loading, and each reply's total in turn limits the page number. The download keeps
 * its own state and guard, apart from the loading of the table.
 */
import { computed, ref, watch } from 'vue'
import { errorText } from '@/services/api/errorText'
import { useRequestGuard } from '@/stores/requestGuard'
import { pageCountOf } from '@/utils/paging'
import { SimulationAccountsApi } from '../../api/accountsApi'
import { itemsOf, totalOf } from '../../api/records'
import { useAccountLoad, type TabScope } from '../useAccountLoad'
import { dailyReportRow } from './reportColumns'

const PAGE_SIZE = 20
const POLL_MS = 15_000

export function useDailyReports(scope: TabScope) {
  const page = ref(1)

  async function readPage() {
    const query = { pageNo: page.value, pageSize: PAGE_SIZE }
    const reply = await SimulationAccountsApi.resource(scope.accountId(), 'reports/daily', query)
    return { rows: itemsOf(reply).map(dailyReportRow), total: totalOf(reply) }
  }

  // A change of page loads again, as does the poll, and both read the page number at the time of
  // the request.
  const { value: reports, ...state } = useAccountLoad(scope, readPage, { reloadOn: () => page.value, pollMs: POLL_MS })
  const rows = computed(() => reports.value?.rows ?? [])
  const total = computed(() => reports.value?.total ?? 0)
  const pageCount = computed(() => pageCountOf(total.value, PAGE_SIZE))

  // Another account has no reports yet, so this also returns to its first page before that is asked for.
  watch(pageCount, count => (page.value = Math.min(page.value, count)), { flush: 'sync' })

  return { ...state, rows, total, page, pageCount }
}

export function useReportDownload(scope: TabScope) {
  // A look at another window does not stop the download.
  const guard = useRequestGuard(scope.accountId)
  const isDownloading = ref(false)
  const downloadError = ref('')

  async function downloadDailyReport() {
    // A second press during a download is ignored, so one call at a time owns the flag and the
    // error.
    if (isDownloading.value || !scope.isLive()) return
    // Taken before the request, so that it stands for the account that was asked. After a change
    // of account a late failure is not shown.
    const isWanted = guard.capture()
    isDownloading.value = true
    downloadError.value = ''
    try {
      await SimulationAccountsApi.download(scope.accountId(), 'reports/daily/download', undefined, isWanted)
    } catch (failure) {
      if (isWanted()) downloadError.value = errorText(failure)
    } finally {
      isDownloading.value = false
    }
  }

  watch(scope.accountId, () => (downloadError.value = ''))

  return { isDownloading, downloadError, downloadDailyReport }
}
