import { reactive, ref, shallowRef } from 'vue'
import { errorText } from '@/services/api/errorText'
import type { SectionVisit } from '@/stores/sectionVisit'
import { pageCountOf } from '@/utils/paging'
import { isSameData } from '@/utils/sameData'
import { SimulationAccountsApi } from '../api/accountsApi'
import type { SimulationAccount } from '../api/records'

const PAGE_SIZE = 50

/** One page of the user's accounts, the last changed first. */
export function useAccountList(visit: SectionVisit, onLoaded: (accounts: SimulationAccount[]) => void) {
  const guard = visit.createGuard()
  const accounts = shallowRef<SimulationAccount[]>([])
  const page = ref(1)
  const pageCount = ref(1)
  const total = ref(0)
  const isLoading = ref(false)
  const error = ref('')

  /** Leaves the screen as it is until the answer has come. */
  async function refresh(): Promise<void> {
    if (!visit.isActive.value) return
    const isWanted = guard.begin()
    try {
      const reply = await SimulationAccountsApi.list(page.value, PAGE_SIZE)
      if (!isWanted()) return
      total.value = reply.total
      pageCount.value = Math.max(1, reply.totalPages ?? pageCountOf(reply.total, PAGE_SIZE))
      if (page.value > pageCount.value) return showPage(pageCount.value)

      const sorted = reply.items.sort((a, b) => b.updatedAt - a.updatedAt)
      if (!isSameData(sorted, accounts.value)) accounts.value = sorted
      error.value = ''
      onLoaded(sorted)
    } catch (failure) {
      if (!isWanted()) return
      error.value = errorText(failure)
    }
    isLoading.value = false
  }

  function load(): Promise<void> {
    isLoading.value = visit.isActive.value
    error.value = ''
    return refresh()
  }

  function showPage(wanted: number): Promise<void> {
    page.value = wanted
    return load()
  }

  /** A deleted account must not stay on offer when the next load fails. */
  function drop(id: string) {
    accounts.value = accounts.value.filter(account => account.simulationAccountId !== id)
  }

  function clear() {
    accounts.value = []
    page.value = pageCount.value = 1
    total.value = 0
    error.value = ''
  }

  visit.onEnd(() => (isLoading.value = false))

  return reactive({ accounts, page, pageCount, total, isLoading, error, load, refresh, showPage, drop, clear })
}
