import { distinct, lastOf } from '@/utils/lists'
import { HISTORY_LIMIT } from '../limits'
import type { WorkbenchState, WorkspaceTab } from './types'

export function withHistoryEntry(history: readonly string[], entry: string): string[] {
  return distinct([...history, entry]).slice(-HISTORY_LIMIT)
}

/** The entry of `suppressedTabs` that keeps a run from reopening a tab the user closed. */
export function suppressionKey(runId: string, tabId: string): string {
  return `${runId}:${tabId}`
}

/** Lays new fields over a tab. Unsaved edits survive, together with the versions they are based on. */
export function mergeTab(existing: WorkspaceTab, incoming: WorkspaceTab): WorkspaceTab {
  const merged = { ...existing, ...incoming }
  if (!existing.dirty) return merged
  const { draft, settingsDraft } = existing
  return {
    ...merged,
    dirty: true,
    draft,
    // Also when there is none: under the incoming tag these edits would be saved over a version they never saw.
    etag: existing.etag,
    // What was not edited moves on, so that its document learns of the change.
    sourceRevision: (draft !== undefined && existing.sourceRevision) || merged.sourceRevision,
    configRevision: (settingsDraft && existing.configRevision) || merged.configRevision,
  }
}

/** The editable tab of a factor or strategy, as opposed to a frozen view of one of its runs. */
export function findLiveTab(tabs: readonly WorkspaceTab[], kind: string, resourceId: string): WorkspaceTab | undefined {
  return tabs.find(tab => tab.id === `${kind}:${resourceId}` && !tab.frozenRunId)
}

export function withRenamedTabs(workbench: WorkbenchState, newIds: ReadonlyMap<string, string>): WorkbenchState {
  const rename = (id: string) => newIds.get(id) ?? id
  return {
    ...workbench,
    tabIds: distinct(workbench.tabIds.map(rename)),
    currentTabId: workbench.currentTabId && rename(workbench.currentTabId),
  }
}

export function withoutTab(workbench: WorkbenchState, tabId: string): WorkbenchState {
  const tabIds = workbench.tabIds.filter(id => id !== tabId)
  return {
    ...workbench,
    tabIds,
    currentTabId: workbench.currentTabId === tabId ? lastOf(tabIds) : workbench.currentTabId,
  }
}
