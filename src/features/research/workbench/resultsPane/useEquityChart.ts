import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { EquityChart, ResearchRun } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { runKey } from '../../results/runIdentity'
import type { Context } from '../core/context'
import type { OpenDocument } from '../document/useOpenDocument'
import type { Panes } from '../layout/usePanes'
import type { Connection } from './useConnection'

const FINAL_STATUSES: unknown[] = ['succeeded', 'failed', 'cancelled', 'canceled']

interface Needs extends Context {
  doc: OpenDocument
  panes: Panes
  connection: Connection
  run(): ResearchRun | null
}

/** The stored curve of a backtest, read once for each state of the run. The points in between come by its channel. */
export function useEquityChart({ kind, api, doc, panes, connection, run }: Needs) {
  const curve = shallowRef<EquityChart | null>(null)
  const isLoading = ref(false)
  const errorText = ref('')
  /** The state that is shown or on its way. */
  let askedState = ''

  const key = computed(() => runKey(run()))
  const runState = computed(() => {
    const { status, result_storage }: Partial<ResearchRun> = run() ?? {}
    return JSON.stringify([doc.scopeKey, key.value, FINAL_STATUSES.includes(status) && status, result_storage])
  })
  const guard = useRequestGuard(() => runState.value)

  async function reload() {
    const runId = run()?.id
    if (kind !== 'strategy' || !runId || !panes.areResultsVisible) return
    const isWanted = guard.begin()
    askedState = runState.value
    isLoading.value = true
    errorText.value = ''
    try {
      const chart = await api.chart(runId)
      if (!isWanted()) return
      if (chart.run_id && chart.run_id !== runId) throw new Error('曲线运行归属不匹配')
      curve.value = { ...chart, requested_range: { from: null, to: null } }
    } catch (error) {
      if (!isWanted()) return
      errorText.value = failureText(error, '曲线读取失败，请重试')
      askedState = ''
    }
    isLoading.value = false
  }

  watch(
    key,
    () => {
      curve.value = null
      errorText.value = ''
      isLoading.value = false
    },
    { flush: 'sync' },
  )
  watch(runState, () => (askedState = ''), { flush: 'sync' })
  watch([runState, () => panes.areResultsVisible, () => connection.isUp], () => {
    if (askedState !== runState.value) void reload()
  })

  return reactive({ curve, isLoading, errorText, reload })
}
