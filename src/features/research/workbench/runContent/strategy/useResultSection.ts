/*
 * Loads one list of a backtest page by page, with a delayed search. Typing, paging and changes of
 * the run all lead to `load`, which cancels whatever was pending before it asks the gateway. A
 * reply is taken only while its request is still wanted. The offset shown and the offset asked for
 * are kept apart, and the shown one moves only when its page arrives.
 */
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ResearchRun, ResultPage } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { runKey } from '../../../results/runIdentity'
import { resultSignature } from '../runState'
import type { SectionRule } from './resultSections'

const SEARCH_DELAY_MS = 250

/** One paged, searchable list of a backtest. It starts afresh for each attempt and follows the run's results. */
export function useResultSection(rule: SectionRule, run: () => ResearchRun, active: () => boolean) {
  const guard = useRequestGuard()
  const query = ref('')
  const page = shallowRef<ResultPage | null>(null)
  const offset = ref(0)
  /** Where the user last asked to be, which a reload must not undo while that page is on its way. */
  const requestedOffset = ref(0)
  const isPending = ref(false)
  const error = ref('')
  let isComposing = false
  const searchDelay = useDelay(() => reload(), SEARCH_DELAY_MS)

  // Ends both a request under way and a search still waiting. Pending is cleared here because a
  // cancelled request no longer does so itself.
  function cancel() {
    guard.cancel()
    searchDelay.cancel()
    isPending.value = false
  }

  async function load(from: number) {
    const runId = run().id
    if (!active() || !runId) return
    cancel()
    const isWanted = guard.begin()
    requestedOffset.value = from
    isPending.value = true
    error.value = ''
    try {
      const reply = await GatewayApi.strategies.result(runId, rule.key, from, rule.pageSize, { q: query.value.trim() })
      if (!isWanted()) return
      // Thrown inside the `try`, so a reply naming another run ends as the error text and the page
      // on show stays.
      if (reply.run_id && reply.run_id !== runId) throw new Error('结果归属不匹配，请重试')
      page.value = reply
      offset.value = from
    } catch (failure) {
      if (isWanted()) error.value = failureText(failure, '结果读取失败')
    } finally {
      // Without this check, an outdated request would clear the pending state of the newer one.
      if (isWanted()) isPending.value = false
    }
  }

  const reload = () => load(requestedOffset.value)

  function type(text: string) {
    // Cancelled even during composition, so that a reply to the old query cannot arrive under the
    // new text.
    cancel()
    query.value = text
    requestedOffset.value = 0
    if (!isComposing) searchDelay.restart()
  }

  // While an input method is composing, no search starts. Ending the composition passes the
  // current text through `type`, which starts the delay.
  function setComposing(composing: boolean) {
    isComposing = composing
    type(query.value)
  }

  function confirm(text: string) {
    query.value = text
    if (!isComposing) void load(0)
  }

  function reset() {
    query.value = error.value = ''
    offset.value = requestedOffset.value = 0
    page.value = null
    isComposing = false
  }

  watch(
    [() => runKey(run()), active, () => resultSignature(run())],
    ([key], [previousKey]) => {
      cancel()
      // Only a new attempt clears the query and page; new results or a return to view reload the
      // offset last asked for.
      if (key !== previousKey) reset()
      if (!isComposing) void reload()
    },
    { immediate: true },
  )
  onScopeDispose(cancel)

  return { query, page, offset, requestedOffset, isPending, error, load, reload, type, setComposing, confirm }
}
