import { computed, reactive, ref, shallowRef } from 'vue'
import { ApiError } from '@/services/api/apiError'
import { errorText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ResearchVersion } from '@/services/api/records/research'
import { isSameData } from '@/utils/sameData'
import { SimulationAccountsApi } from '../api/accountsApi'
import type { SimulationAccount } from '../api/records'
import type { AccountScope } from '../state/accountScope'

export interface StrategyVersionChoice {
  strategyId: string
  id: string
  version: number
}

function newestOf(versions: ResearchVersion[], strategyId: string): StrategyVersionChoice | null {
  const choices = versions.map(({ id, version = 0 }) => ({ strategyId, id, version }))
  return choices.reduce((newest, choice) => (choice.version > newest.version ? choice : newest), choices[0]) ?? null
}

interface Needs {
  /** Reads all that is shown under the account. */
  loadContent(): Promise<unknown>
  /** The gateway has no such account any more. */
  onMissing(): void
}

/** The record of the selected account. */
export function useAccountDetail(scope: AccountScope, { loadContent, onMissing }: Needs) {
  const guard = scope.createGuard()
  const versionGuard = scope.createGuard()
  const account = shallowRef<SimulationAccount | null>(null)
  const latestVersion = shallowRef<StrategyVersionChoice | null>(null)
  const isLoading = ref(false)
  const error = ref('')

  const isRunning = computed(() => account.value?.status === 'running')
  const market = computed(() => account.value?.market ?? 'stock')
  const newerVersion = computed(() => {
    const binding = account.value?.binding
    const latest = latestVersion.value
    if (!binding || latest?.strategyId !== binding.strategy_id) return null
    return latest.version > (binding.version ?? Infinity) ? latest : null
  })

  async function loadLatestVersion(strategyId = '') {
    const isWanted = versionGuard.begin()
    // A failure only costs the offer of a newer version, so it is not told.
    const reply = strategyId ? await GatewayApi.strategies.versions(strategyId).catch(() => null) : null
    if (isWanted()) latestVersion.value = reply && newestOf(reply.versions, strategyId)
  }

  /** Answers null when it failed or is no longer wanted. */
  async function readAccount(): Promise<SimulationAccount | null> {
    const isWanted = guard.capture()
    try {
      const reply = await SimulationAccountsApi.detail(scope.id.value)
      if (!isWanted()) return null
      if (!isSameData(reply, account.value)) account.value = reply
      return reply
    } catch (failure) {
      if (!isWanted()) return null
      if (failure instanceof ApiError && failure.status === 404) onMissing()
      else error.value = errorText(failure)
      return null
    } finally {
      if (isWanted()) isLoading.value = false
    }
  }

  async function load() {
    if (!scope.canLoad()) return
    // Also a poll that is under way: it may tell of the time before a start or a stop.
    guard.cancel()
    const isWanted = guard.capture()
    isLoading.value = account.value === null
    error.value = ''
    const loaded = await readAccount()
    if (loaded && isWanted()) await Promise.all([loadContent(), loadLatestVersion(loaded.binding?.strategy_id)])
  }

  /** For the poll. Its error stays until the next full load. */
  async function refresh() {
    const isWanted = guard.capture()
    const bindingBefore = account.value?.binding
    const loaded = await readAccount()
    if (!loaded || !isWanted() || isSameData(loaded.binding, bindingBefore)) return
    await loadLatestVersion(loaded.binding?.strategy_id)
  }

  scope.onInterrupt(() => (isLoading.value = false))
  scope.onChange(() => {
    account.value = latestVersion.value = null
    error.value = ''
  })

  return reactive({ account, market, isRunning, newerVersion, isLoading, error, load, refresh })
}
