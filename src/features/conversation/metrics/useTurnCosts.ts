/*
 * Polls the session's costs while the popup is open and keeps the turn's bill as a reading for
 * display. Each read notes whether the turn was still running, then stores either a new summary or
 * an error; pauseMs uses both to decide whether another read follows. The summary is left in place
 * when a read fails.
 */
import { computed, ref, shallowRef } from 'vue'
import { usePollingWhile } from '@/components/timing/usePolling'
import { GatewayApi } from '@/services/api/gatewayApi'
import { useNextStore } from '@/stores/next'
import { mergeTurnRuns } from './billing/mergeTurnRuns'
import type { TurnBilling } from './billing/summary'
import { turnBillingSummary } from './billing/turnBilling'
import type { CostReading } from './describeCosts'
import { isRunUnfinished } from './describeTurnMetrics'
import type { MetricsSubject } from './useMetricsScope'

const POLL_PAUSE_MS = 5000

/**
 * Being complete is not enough, because an amount can cover every part and still rest on an
 * estimate.
 */
function isUnsettled({ complete, parts }: TurnBilling): boolean {
  return !complete || parts.some(({ kind }) => kind === 'pending' || kind === 'partial' || kind === 'estimated')
}

/** Reads a turn's bill, and again for as long as it can still change. A failed read is the last. */
export function useTurnCosts(subject: MetricsSubject, isOpen: () => boolean) {
  const next = useNextStore()
  // Each read replaces the summary as a whole, so a shallow ref is enough to notice it.
  const summary = shallowRef<TurnBilling>()
  const error = ref('')
  const isLoading = ref(false)
  let wasRunningAtRead = false

  async function loadSessionCosts(isWanted: () => boolean) {
    const { sessionId = '' } = subject
    // Taken before the request, so a reply for another path than the one current at that time is
    // refused.
    const pathId = next.session?.current_path_id ?? null
    // Asked before the read: a run that ends meanwhile has a newer bill than the reply.
    wasRunningAtRead = isRunUnfinished(mergeTurnRuns(subject.runs))
    isLoading.value = true
    const reply = await GatewayApi.sessions.costs(sessionId).catch(() => undefined)
    if (!isWanted()) return

    isLoading.value = false
    if (!reply) error.value = '算力账单暂时无法读取，请重新展开后重试。'
    else if (reply.session_id !== sessionId || reply.current_path_id !== pathId) {
      error.value = '账单数据与当前会话路径不匹配，暂不可用。'
    } else summary.value = turnBillingSummary(subject.runs, reply.runs)
  }

  function pauseMs() {
    const mayChange = wasRunningAtRead || (summary.value && isUnsettled(summary.value))
    return mayChange && !error.value ? POLL_PAUSE_MS : null
  }

  usePollingWhile(() => isOpen() && Boolean(subject.sessionId), loadSessionCosts, { pauseMs })

  return computed<CostReading>(() => ({
    hasSession: Boolean(subject.sessionId),
    isLoading: isLoading.value,
    summary: summary.value,
    error: error.value,
  }))
}
