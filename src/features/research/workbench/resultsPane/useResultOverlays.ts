import { reactive, ref, shallowRef, watch } from 'vue'
import type { HostedSymbolRequest, HostedSymbolSource } from '../../contracts'
import { trimmedText } from '../../results/format/looseValues'
import { isNonTuningRun } from '../../results/runIdentity'
import type { Tuning } from '../tuningPane/useTuning'
import type { Context } from '../core/context'
import type { OpenDocument } from '../document/useOpenDocument'
import type { Panes } from '../layout/usePanes'
import type { MetricHelp } from '../runContent/metricHelp'
import type { Runs } from './useRuns'

const SOURCE_FIELDS = ['ownerId', 'workspaceUserId', 'page', 'runId', 'sourceKey'] as const

interface Needs extends Context {
  doc: OpenDocument
  panes: Panes
  runs: Runs
  tuning: Tuning
}

/** What opens above the results: the share dialog, a symbol's drawer, the explanation of a metric. */
export function useResultOverlays(needs: Needs) {
  const { kind, props, emit, next, isPageVisible, isShown, doc, panes, runs, tuning } = needs
  const isSharing = ref(false)
  const metricHelp = shallowRef<MetricHelp | null>(null)
  /** In the view's own drawer, and in the host's. */
  const ownSymbol = shallowRef<HostedSymbolRequest | null>(null)
  const hostedSymbol = shallowRef<HostedSymbolRequest | null>(null)

  function openShare() {
    isSharing.value = panes.areResultsVisible && runs.run?.status === 'succeeded' && isNonTuningRun(runs.run)
  }

  function openSymbol(code: string, givenName?: string) {
    const [symbol, name] = [trimmedText(code), trimmedText(givenName)]
    if (!isShown() || !runs.run || !symbol) return
    const request = {
      ownerId: doc.assetId,
      workspaceUserId: next.userId,
      page: next.currentPage,
      runId: runs.runId,
      sourceKey: runs.runKey,
      symbol,
      ...(name && name.toLowerCase() !== symbol.toLowerCase() && { name }),
      ...(runs.run.market && { market: runs.run.market }),
    }
    if (props.symbolHosted) openHostedSymbol(request)
    else ownSymbol.value = request
  }

  function openHostedSymbol(request: HostedSymbolRequest) {
    const { ownerId, workspaceUserId, page, runId, sourceKey, symbol } = request
    const isHere = workspaceUserId === next.userId && page === next.currentPage && ownerId === doc.assetId
    const isOfShownRun = (runId === runs.runId && sourceKey === runs.runKey) || runId === tuning.candidateRunId
    const canHost = props.symbolHosted && kind === 'strategy' && isShown()
    if (!canHost || !isHere || !runId || !isOfShownRun || !symbol.trim()) return
    hostedSymbol.value = request
    emit('open-symbol', request)
  }

  function isHosted(source: HostedSymbolSource): boolean {
    return SOURCE_FIELDS.every(field => source[field] === hostedSymbol.value?.[field])
  }

  /** The host has closed its drawer. */
  function closeHostedSymbol(source?: HostedSymbolSource) {
    if (!source || isHosted(source)) hostedSymbol.value = null
  }

  /** Asks the host to close it. */
  function releaseHostedSymbol(source: HostedSymbolSource) {
    if (!isHosted(source)) return
    hostedSymbol.value = null
    emit('close-symbol', source)
  }

  watch(
    () => runs.runKey,
    () => {
      isSharing.value = false
      ownSymbol.value = null
      if (hostedSymbol.value) releaseHostedSymbol(hostedSymbol.value)
    },
  )
  // A look at another window leaves it open: that is where the link gets pasted.
  watch(
    () => isPageVisible() && !panes.areResultsVisible,
    haveResultsGone => haveResultsGone && (isSharing.value = false),
  )
  watch(
    [() => runs.runId, () => tuning.batchId, () => tuning.candidateRunId, () => props.active, () => panes.activePane],
    () => (metricHelp.value = null),
  )

  return reactive({
    isSharing,
    metricHelp,
    ownSymbol,
    hostedSymbol,
    openShare,
    closeShare: () => void (isSharing.value = false),
    showMetricHelp: (help: MetricHelp | null) => void (metricHelp.value = help),
    openSymbol,
    closeOwnSymbol: () => void (ownSymbol.value = null),
    openHostedSymbol,
    closeHostedSymbol,
    releaseHostedSymbol,
  })
}
