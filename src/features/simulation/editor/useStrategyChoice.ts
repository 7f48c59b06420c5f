import { computed, reactive, ref, shallowRef } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ResearchListItem, ResearchVersion } from '@/services/api/records/research'
import type { IsWanted, RequestGuard } from '@/stores/requestGuard'
import { mergeById } from '@/utils/paging'
import type { SimulationMarket } from '../api/records'
import { isSimulationMarket } from './accountForm'

const PAGE_SIZE = 100

/** The strategy and the version that an account is to run. `accountMarket` is that of the account being edited. */
export function useStrategyChoice(versionGuard: RequestGuard, accountMarket: () => SimulationMarket | undefined) {
  const strategies = shallowRef<ResearchListItem[]>([])
  const versions = shallowRef<ResearchVersion[]>([])
  const strategyId = ref('')
  /** Stays while the versions load or fail to, so that reading them again does not lose the choice. */
  const versionId = ref('')
  const areVersionsLoading = ref(false)

  const isVersionKnown = computed(() => versions.value.some(version => version.id === versionId.value))

  function canBind({ market, version_count }: ResearchListItem): boolean {
    return Number(version_count) > 0 && isSimulationMarket(market) && market === (accountMarket() ?? market)
  }

  async function loadStrategies(isWanted: IsWanted) {
    const found: ResearchListItem[] = []
    const seenCursors = new Set<string>()
    let cursor: string | null = null
    do {
      const page = await GatewayApi.strategies.list({ limit: PAGE_SIZE, cursor })
      if (!isWanted()) return
      found.push(...page.items)
      cursor = page.next_cursor
      if (cursor && seenCursors.has(cursor)) throw new Error('策略列表分页未前进，请重试')
      if (cursor) seenCursors.add(cursor)
    } while (cursor)
    strategies.value = mergeById(found).filter(canBind)
  }

  /** Rejects only while its answer is still wanted. */
  async function loadStrategyVersions() {
    const isWanted = versionGuard.begin()
    const id = strategyId.value
    versions.value = []
    areVersionsLoading.value = id !== ''
    if (!id) return
    try {
      const reply = await GatewayApi.strategies.versions(id)
      if (!isWanted()) return
      versions.value = reply.versions.filter(version => (version.strategy_id ?? id) === id)
      // What a live account runs is never changed by a default.
      if (!isVersionKnown.value) versionId.value = accountMarket() ? '' : (versions.value[0]?.id ?? '')
    } catch (failure) {
      if (isWanted()) throw failure
    } finally {
      if (isWanted()) areVersionsLoading.value = false
    }
  }

  function clearLists() {
    versionGuard.cancel()
    strategies.value = []
    versions.value = []
    areVersionsLoading.value = false
  }

  return reactive({
    strategies,
    versions,
    strategyId,
    versionId,
    areVersionsLoading,
    isVersionKnown,
    loadStrategies,
    loadStrategyVersions,
    clearLists,
  })
}
