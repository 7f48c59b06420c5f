import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ResearchRun } from '@/services/api/records/research'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import type { ResearchChannelEvent } from '@/services/realtime/types'
import { useRequestGuard, type IsWanted } from '@/stores/requestGuard'
import { isSameData } from '@/utils/sameData'
import type { UnknownRecord } from '@/utils/values'
import { isOtherAttempt, runAttempt } from '../../../results/runIdentity'
import { belongsTo, isSettled, withPatch, withReread, type CandidateAddress } from './candidateRun'

const READ_FAILURE = '候选运行详情读取失败'

/** Reads the run of a candidate and follows its stream until it is settled. */
export function useCandidateRun(props: CandidateAddress & { active: boolean }) {
  const scope = [() => props.kind, () => props.assetId, () => props.tuningId, () => props.runId, () => props.active]
  const guard = useRequestGuard(...scope)
  const run = shallowRef<ResearchRun | null>(null)
  const isLoading = ref(false)
  const error = ref('')
  /** The run as its stream tells it, which leaves out the large results. */
  let live: UnknownRecord = {}
  let release: (() => void) | undefined

  function unsubscribe() {
    release?.()
    release = undefined
  }

  function show(record: UnknownRecord) {
    run.value = { ...record, id: props.runId }
  }

  async function read(): Promise<ResearchRun> {
    const reply = await GatewayApi[props.kind === 'factor' ? 'factors' : 'strategies'].runDetail(props.runId)
    if (!belongsTo(reply, props)) throw new Error('候选运行归属不匹配')
    return reply
  }

  async function reread() {
    const isWanted = guard.begin()
    const liveThen = live
    try {
      const reply = await read()
      if (!isWanted() || runAttempt(live) !== runAttempt(liveThen) || isOtherAttempt(live, reply)) return
      show(withReread(run.value ?? {}, reply, liveThen, live))
    } catch (failure) {
      if (isWanted()) error.value = failureText(failure, READ_FAILURE)
    }
  }

  function onRealtime({ event, research: { value, reset, terminal } }: ResearchChannelEvent) {
    const [before, shown] = [live, run.value ?? {}]
    const startsOver = reset || isOtherAttempt(before, value)
    live = value
    if (startsOver) show(value)
    else show(event === 'patch' ? withPatch(shown, before, value) : { ...shown, ...value })

    const hasNews = value.status !== before.status || !isSameData(value.result_versions, before.result_versions)
    if (startsOver || hasNews || terminal) void reread()
  }

  function subscribe(isWanted: IsWanted) {
    const family = props.kind === 'factor' ? 'factor-analysis' : 'strategy-backtest'
    let hasEnded = false

    function hear(event: ResearchChannelEvent) {
      if (!isWanted()) return
      onRealtime(event)
      hasEnded = event.research.terminal
      if (hasEnded) unsubscribe()
    }

    function fail(failure: unknown) {
      if (isWanted()) error.value = failureText(failure, '候选状态连接失败')
    }

    release = realtimeClient.subscribe(`${family}:${props.runId}` as const, hear, fail)
    // A channel that is already subscribed may deliver its value, and its end, before `subscribe` returns.
    if (hasEnded) unsubscribe()
    else realtimeClient.connect().catch(fail)
  }

  function stop() {
    guard.cancel()
    unsubscribe()
    isLoading.value = false
  }

  async function load() {
    stop()
    const isWanted = guard.capture()
    run.value = null
    error.value = ''
    isLoading.value = true
    try {
      const reply = await read()
      if (!isWanted()) return
      run.value = live = reply
      if (!isSettled(reply)) subscribe(isWanted)
    } catch (failure) {
      if (isWanted()) error.value = failureText(failure, READ_FAILURE)
    } finally {
      if (isWanted()) isLoading.value = false
    }
  }

  watch(scope, () => (props.active && props.runId ? load() : stop()), { immediate: true })
  onScopeDispose(unsubscribe)

  return { run, isLoading, error, load }
}
