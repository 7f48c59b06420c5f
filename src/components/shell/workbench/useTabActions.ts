import { nextTick, reactive, ref } from 'vue'
import { confirmDialog } from '@/components/dialog/dialogs'
import { keepFocus } from '@/components/layout/keepFocus'
import type { LibraryItem } from '@/features/workbench/contracts'
import type { ResearchAssetKind } from '@/services/api/records/research'
import type { NextStore } from '@/stores/next'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { whenLoaded, type Panels } from '../panels'
import { FocusTargets } from './focusTargets'
import type { Workbench } from './useWorkbench'

const DISCARD_QUESTION = {
  title: '关闭未保存标签',
  content: '关闭会丢弃此标签尚未保存的修改，是否继续？',
  danger: true,
}

interface Needs {
  next: NextStore
  panels: Panels
  workbench: Workbench
}

/** What the user does with tabs: choosing one, opening one from a library, closing some. */
export function useTabActions({ next, panels, workbench }: Needs) {
  const closingTabs = ref(false)

  const findTab = (id: string) => next.tabs.find(tab => tab.id === id)

  function chooseTab(tab: WorkspaceTab) {
    if (!workbench.isAvailable) return
    workbench.selectWorkbenchTab(tab)
    if (workbench.isChat) next.setWorkbenchOpen(true)
  }

  async function openWorkbenchAsset(kind: ResearchAssetKind, item: LibraryItem): Promise<void> {
    if (!workbench.isAvailable) return
    const tab: WorkspaceTab = {
      id: `${kind}:${item.id}`,
      kind,
      title: item.title,
      resourceId: item.id,
      // A tab that is open already forgets the result that it was showing.
      requestedRunId: '',
      requestedTuningId: '',
      requestedVersionId: '',
    }
    next.openTab(tab)
    workbench.selectWorkbenchTab(tab)
    await nextTick()
    whenLoaded(panels.documents[kind], research => {
      // The user may have chosen another asset or the library while the code was loading.
      if (workbench.selectedAssetIds[kind] === item.id) void research.openParameters(item.id)
    })
  }

  /** False when the user kept the tab, or was asked about a conversation that is no longer on screen. */
  async function closeWorkbenchTab(tab: WorkspaceTab): Promise<boolean> {
    const { generation, sessionGeneration } = next
    if (tab.dirty && !(await confirmDialog(DISCARD_QUESTION))) return false
    if (generation !== next.generation || sessionGeneration !== next.sessionGeneration || !findTab(tab.id)) return false

    next.closeTab(tab.id)
    workbench.selectAnyTab()
    return true
  }

  async function closeWorkbenchTabs(ids: readonly string[]): Promise<void> {
    if (closingTabs.value) return
    const restoreFocus = keepFocus()
    closingTabs.value = true
    try {
      for (const id of ids) {
        // Looked up now: a tab may have been edited, saved or closed while the user was asked about another.
        const tab = findTab(id)
        if (tab && !(await closeWorkbenchTab(tab))) return
      }
    } finally {
      closingTabs.value = false
      void restoreFocus(FocusTargets.currentTab, FocusTargets.closeButton)
    }
  }

  return reactive({ closingTabs, chooseTab, openWorkbenchAsset, closeWorkbenchTabs })
}
