import { distinct, lastOf } from '@/utils/lists'
import { ownValue } from '@/utils/values'
import type { NextGetters } from '../getters'
import { HISTORY_LIMIT } from '../limits'
import type { NextState } from '../state'
import { createTabChoice } from './tabChoice'
import { fileNameOf, movedPath } from './paths'
import { findLiveTab, mergeTab, suppressionKey, withHistoryEntry, withoutTab, withRenamedTabs } from './tabRules'
import type { FileOperationReceipt, WorkbenchState, WorkspaceTab } from './types'

interface WorkbenchTabsDependencies {
  state: NextState
  getters: Pick<NextGetters, 'workspaceTabs' | 'currentRunId' | 'hasPendingUserInput'>
  scheduleWorkspacePersistence(change?: 'typing'): void
  persistWorkspace(): void
}

export type WorkbenchTabs = ReturnType<typeof useWorkbenchTabs>

/** The tabs of all sessions, and each session's workbench: its tabs, its selection, whether it is open. */
export function useWorkbenchTabs(dependencies: WorkbenchTabsDependencies) {
  const { state, getters, scheduleWorkspacePersistence, persistWorkspace } = dependencies
  const tabChoice = createTabChoice()

  function findTab(id: string | null): WorkspaceTab | undefined {
    return state.tabs.find(tab => tab.id === id)
  }

  function visibleTabIds(): string[] {
    return getters.workspaceTabs.value.map(tab => tab.id)
  }

  function updateWorkbenches(update: (workbench: WorkbenchState) => WorkbenchState): void {
    for (const [sessionId, workbench] of Object.entries(state.workbenches)) {
      state.workbenches[sessionId] = update(workbench)
    }
  }

  /** Makes the selection and every workbench follow tabs that now stand under another id. */
  function followRenamedTabs(newIds: ReadonlyMap<string, string>): void {
    if (newIds.size === 0) return
    if (state.currentTabId) state.currentTabId = newIds.get(state.currentTabId) ?? state.currentTabId
    updateWorkbenches(workbench => withRenamedTabs(workbench, newIds))
  }

  function noteManualChoice(runId: string | null | undefined): void {
    tabChoice.focusMark = runId || 'history'
    tabChoice.selectionCount += 1
  }

  /** Adds a tab or updates the one with its id. `keepFocusMark` is for selections that are not the user's. */
  function openTab(tab: WorkspaceTab, select = true, keepFocusMark = false): void {
    const existing = findTab(tab.id)
    // In place: editors hold on to their tab while they load and save.
    if (existing) Object.assign(existing, mergeTab(existing, tab))
    else state.tabs.push({ ...tab })

    if (select) {
      state.currentTabId = tab.id
      if (!keepFocusMark) noteManualChoice(tab.sourceRunId || getters.currentRunId.value)
    }
    addToOpenWorkbench(tab)
    normalizeResearchTabs()
    scheduleWorkspacePersistence()
  }

  function addToOpenWorkbench(tab: WorkspaceTab): void {
    const sessionId = state.session?.id
    if (!sessionId || (tab.sourceSessionId && tab.sourceSessionId !== sessionId)) return

    const workbench = ownValue(state.workbenches, sessionId)
    if (workbench?.tabIds.includes(tab.id) && workbench.currentTabId === state.currentTabId) return
    const tabIds = distinct([...(workbench?.tabIds ?? visibleTabIds()), tab.id])
    state.workbenches[sessionId] = { ...workbench, tabIds, currentTabId: state.currentTabId }
  }

  function selectTab(id: string): void {
    const tab = findTab(id)
    if (tab) {
      state.currentTabId = id
      noteManualChoice(getters.currentRunId.value || tab.sourceRunId)
    }
    rememberWorkbench()
    scheduleWorkspacePersistence()
  }

  function closeTab(id: string): void {
    const tab = findTab(id)
    if (!tab) return

    const runId = tab.sourceRunId || getters.currentRunId.value
    if (runId) state.suppressedTabs = withHistoryEntry(state.suppressedTabs, suppressionKey(runId, id))
    if (tabChoice.heldOutput?.tabId === id) tabChoice.heldOutput = null
    tabChoice.selectionCount += 1

    const place = visibleTabIds().indexOf(id)
    state.tabs = state.tabs.filter(other => other.id !== id)
    updateWorkbenches(workbench => withoutTab(workbench, id))
    if (state.currentTabId === id) state.currentTabId = visibleTabIds()[Math.max(0, place - 1)] ?? null
    scheduleWorkspacePersistence()
  }

  /** In place, as editors hold on to their tab. A field given as `undefined` is cleared. */
  function updateTab(id: string, fields: Partial<Omit<WorkspaceTab, 'id' | 'kind'>>): void {
    const tab = findTab(id)
    if (!tab) return
    Object.assign(tab, fields)
    scheduleWorkspacePersistence(fields.draft === undefined ? undefined : 'typing')
  }

  function setTabDraft(id: string, text: string): void {
    updateTab(id, { draft: text, dirty: true })
  }

  function deselectTab(): void {
    state.currentTabId = null
  }

  /** A file or a directory moved. Tabs that showed what it replaced go. */
  function relocateFileTabs(oldPath: string, newPath: string): void {
    const moves = state.tabs.flatMap(tab => {
      // A factor's tab may name the file it was written to; it is still the factor's tab.
      const path = tab.kind === 'file' && tab.path ? movedPath(tab.path, oldPath, newPath) : null
      return path === null ? [] : [{ tab, moved: { id: `file:${path}`, path, title: fileNameOf(path) } }]
    })
    const newIds = new Map(moves.map(({ tab, moved }) => [tab.id, moved.id]))
    const takenIds = new Set(newIds.values())

    state.tabs = state.tabs.filter(tab => newIds.has(tab.id) || !takenIds.has(tab.id))
    for (const { tab, moved } of moves) Object.assign(tab, moved)
    followRenamedTabs(newIds)
    scheduleWorkspacePersistence()
  }

  /**
   * Folds the frozen view of a run into the live tab of its factor or strategy, as soon as there is one. That tab goes on
   * showing the run, unless the user has chosen it for itself or it opens for another result.
   */
  function normalizeResearchTabs(): void {
    const liveIds = new Map<string, string>()
    for (const tab of state.tabs) {
      if (!tab.frozenRunId || !tab.resourceId || (tab.kind !== 'factor' && tab.kind !== 'strategy')) continue
      const live = findLiveTab(state.tabs, tab.kind, tab.resourceId)
      if (!live) continue

      liveIds.set(tab.id, live.id)
      const isLiveTaken =
        live.id === state.currentTabId || live.requestedRunId || live.requestedTuningId || live.requestedVersionId
      if (tab.id === state.currentTabId || !isLiveTaken) {
        live.requestedRunId = tab.requestedRunId ?? tab.frozenRunId
        live.requestedTuningId = tab.requestedTuningId
        live.requestedVersionId = tab.requestedVersionId
        live.chosenInSessionId = tab.chosenInSessionId
      }
    }
    if (liveIds.size > 0) state.tabs = state.tabs.filter(tab => !liveIds.has(tab.id))
    followRenamedTabs(liveIds)
  }

  /** A draft was saved: its tab, with whatever was typed into it, becomes the tab of the saved resource. */
  function promoteDraftTab(draftTabId: string, saved: { id: string; resourceId: string }): void {
    const draftTab = findTab(draftTabId)
    if (!draftTab || draftTabId === saved.id) return

    state.tabs = state.tabs.filter(tab => tab.id !== draftTabId)
    if (!findTab(saved.id)) state.tabs.push({ ...draftTab, ...saved, isDraft: false })
    followRenamedTabs(new Map([[draftTabId, saved.id]]))
  }

  function rememberWorkbench(): void {
    const sessionId = state.session?.id
    if (!sessionId) return
    state.workbenches[sessionId] = {
      ...ownValue(state.workbenches, sessionId),
      tabIds: visibleTabIds(),
      currentTabId: state.currentTabId,
    }
  }

  function restoreWorkbench(sessionId: string, openByDefault = false): void {
    if (state.session?.id !== sessionId) return
    const workbench = ownValue(state.workbenches, sessionId)
    const visibleIds = visibleTabIds()
    const rememberedId = visibleIds.find(id => id === workbench?.currentTabId) ?? lastOf(visibleIds)

    // A question needs the room: nothing is opened for the user while it waits.
    if (getters.hasPendingUserInput.value) {
      if (!visibleIds.some(id => id === state.currentTabId)) state.currentTabId = rememberedId
      if (!state.workbenchOpen) setWorkbenchOpen(false, 'user-input')
      return
    }

    state.currentTabId = rememberedId
    state.workbenchOpen = workbench?.open ?? openByDefault
    if (workbench?.open === undefined && openByDefault) setWorkbenchOpen(true)
    if (workbench?.open === false) keepClosedForCurrentRun()
  }

  /** The reason "user-input" marks a close that a question forced. It is not the user's choice and is not kept. */
  function setWorkbenchOpen(open: boolean, reason?: 'user-input'): void {
    const isForcedClose = !open && reason === 'user-input'
    state.workbenchOpen = open
    if (!open && !isForcedClose) tabChoice.heldOutput = null
    if (!state.session) return

    rememberWorkbench()
    const workbench = state.workbenches[state.session.id]
    if (!isForcedClose) workbench.open = open
    else if (workbench.open) delete workbench.open

    if (workbench.open === false) keepClosedForCurrentRun()
    scheduleWorkspacePersistence()
  }

  function keepClosedForCurrentRun(): void {
    const runId = getters.currentRunId.value
    if (runId) state.workbenchClosedRuns = withHistoryEntry(state.workbenchClosedRuns, runId)
  }

  /** Written at once: the receipt is how an operation whose reply was lost is found again. */
  function rememberFileOperation(receipt: FileOperationReceipt): void {
    const others = state.operationReceipts.filter(({ requestId }) => requestId !== receipt.requestId)
    state.operationReceipts = [...others, { ...receipt }].slice(-HISTORY_LIMIT)
    persistWorkspace()
  }

  function forgetFileOperations(): void {
    state.operationReceipts = []
    persistWorkspace()
  }

  function dispose(): void {
    Object.assign(tabChoice, createTabChoice())
  }

  return {
    tabChoice,
    openTab,
    selectTab,
    closeTab,
    deselectTab,
    updateTab,
    setTabDraft,
    relocateFileTabs,
    normalizeResearchTabs,
    promoteDraftTab,
    rememberWorkbench,
    restoreWorkbench,
    setWorkbenchOpen,
    rememberFileOperation,
    forgetFileOperations,
    dispose,
  }
}
