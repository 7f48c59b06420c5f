import { ref, shallowRef, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { EquityChart, ResearchRun } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { runKey } from '../../../results/runIdentity'
import { resultSignature } from '../../runContent/runState'

/** The equity curve of a backtest, read once for each state of its results. Without a run nothing is read. */
export function useCandidateChart(backtest: () => ResearchRun | null) {
  const guard = useRequestGuard()
  const chart = shallowRef<EquityChart | null>(null)
  const isLoading = ref(false)
  const error = ref('')

  async function load(runId: string) {
    const isWanted = guard.begin()
    isLoading.value = true
    try {
      const reply = await GatewayApi.strategies.chart(runId)
      if (isWanted()) chart.value = reply
    } catch (failure) {
      if (isWanted()) error.value = failureText(failure, '候选曲线读取失败，请重试')
    } finally {
      if (isWanted()) isLoading.value = false
    }
  }

  function reload() {
    guard.cancel()
    isLoading.value = false
    error.value = ''
    const run = backtest()
    if (run) void load(run.id)
  }

  function signature() {
    const run = backtest()
    return run && resultSignature(run)
  }

  watch([() => runKey(backtest()), signature], ([key], [previousKey]) => {
    if (key !== previousKey) chart.value = null
    reload()
  })

  return { chart, isLoading, error, reload }
}
