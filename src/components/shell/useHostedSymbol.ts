import { reactive, shallowRef, watch } from 'vue'
import type { HostedSymbolRequest, HostedSymbolSource } from '@/features/research/contracts'
import type { NextStore } from '@/stores/next'
import type { Panels } from './panels'
import type { Workbench } from './workbench/useWorkbench'

const SOURCE_FIELDS = ['ownerId', 'workspaceUserId', 'page', 'runId', 'sourceKey'] as const

interface Needs {
  next: NextStore
  panels: Panels
  workbench: Workbench
}

export type HostedSymbol = ReturnType<typeof useHostedSymbol>

/** The symbol drawer of a backtest, which the screen shows above everything for the strategy document. */
export function useHostedSymbol({ next, panels, workbench }: Needs) {
  const shown = shallowRef<HostedSymbolRequest | null>(null)

  function acceptHostedSymbol(request: HostedSymbolRequest) {
    const symbol = request.symbol.trim()
    const isInView =
      workbench.visibleKind === 'strategy' &&
      request.workspaceUserId === next.userId &&
      request.page === next.currentPage
    if (isInView && request.ownerId && request.runId && symbol) shown.value = { ...request, symbol }
  }

  /** Takes the drawer away and tells the document. With a source, only that source's drawer. */
  function dismissHostedSymbol(source?: HostedSymbolSource) {
    const request = shown.value
    if (!request || (source && SOURCE_FIELDS.some(field => source[field] !== request[field]))) return
    shown.value = null
    panels.documents.strategy.value?.closeHostedSymbol(request)
  }

  watch(
    [
      () => next.generation,
      () => next.sessionGeneration,
      () => next.currentPage,
      () => next.currentTabId,
      () => next.userId,
      () => workbench.isShown,
    ],
    () => dismissHostedSymbol(),
  )

  return reactive({ request: shown, acceptHostedSymbol, dismissHostedSymbol })
}
