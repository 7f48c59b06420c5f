/*
 * Chooses a month and supplies its calendar from one of two sources. The selected month is looked
 * up in the daily returns; if they hold none of its days, monthToFetch names it, which enables the
 * load and makes its rows the source. Otherwise monthToFetch is empty and the daily returns are
 * used directly.
 */
import { computed, ref, watch } from 'vue'
import { SimulationAccountsApi } from '../../api/accountsApi'
import { itemsOf } from '../../api/records'
import type { DailyReturnPoint, MonthlyReturn } from '../../metrics/performanceRecord'
import { useAccountLoad, type TabScope } from '../useAccountLoad'
import { buildMonthCalendar, deriveCalendarReturns, monthKeyOf } from './monthCalendar'

/** The calendar of the chosen month, else of the latest. It is fetched only when the daily returns lack the month. */
export function useMonthCalendar(scope: TabScope, months: () => MonthlyReturn[], daily: () => DailyReturnPoint[]) {
  const chosenMonth = ref('')

  const selectedMonth = computed(() => {
    const keys = months().map(({ month }) => monthKeyOf(month))
    // A choice that is no longer among the months gives way to the last key, so the months must
    // come in ascending order.
    return keys.includes(chosenMonth.value) ? chosenMonth.value : (keys[keys.length - 1] ?? '')
  })
  const monthToFetch = computed(() =>
    daily().some(({ date }) => monthKeyOf(date) === selectedMonth.value) ? '' : selectedMonth.value,
  )

  async function readMonth() {
    const query = { month: monthToFetch.value }
    const reply = await SimulationAccountsApi.resource(scope.accountId(), 'performance/calendar', query)
    return deriveCalendarReturns(itemsOf(reply))
  }

  // Reports itself as not live while there is nothing to fetch, which holds the load back.
  const fetchScope = { ...scope, isLive: () => scope.isLive() && monthToFetch.value !== '' }
  const { value: fetched, ...state } = useAccountLoad(fetchScope, readMonth, {
    subject: () => monthToFetch.value,
    reloadOn: daily,
  })
  const calendar = computed(() =>
    buildMonthCalendar(selectedMonth.value, monthToFetch.value ? (fetched.value ?? []) : daily()),
  )

  watch(scope.accountId, () => (chosenMonth.value = ''))

  return { ...state, selectedMonth, calendar, choose: (month: string) => void (chosenMonth.value = month) }
}
