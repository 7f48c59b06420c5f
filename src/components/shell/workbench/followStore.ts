import { watch } from 'vue'
import type { NextStore } from '@/stores/next'
import type { Frame } from '../useFrame'
import type { Workbench } from './useWorkbench'

interface Needs {
  next: NextStore
  frame: Frame
  workbench: Workbench
}

/**
 * Keeps the workbench in step with the store. The watchers run in the order in which they stand here.
 * They read ids and flags only, so a streaming run wakes none of them.
 */
export function followStore({ next, frame, workbench }: Needs): void {
  const sessionId = () => workbench.sessionId
  const isChat = () => workbench.isChat
  const isShown = () => workbench.isShown

  watch(
    sessionId,
    id => {
      if (id) next.restoreWorkbench(id)
      else next.setWorkbenchOpen(false)
    },
    { flush: 'sync' },
  )

  watch(
    [() => next.generation, () => next.sessionGeneration, sessionId],
    () => (workbench.pane = workbench.currentTab ? 'document' : 'navigation'),
    { immediate: true },
  )

  // A question of the agent needs the room. Only on a change: the user may open the workbench again to answer it.
  watch(
    [() => next.pathKey, () => next.pendingUserInputKey, isChat],
    () => {
      if (workbench.isChat && next.pendingUserInputKey) next.setWorkbenchOpen(false, 'user-input')
    },
    { immediate: true },
  )

  watch(
    [
      sessionId,
      isChat,
      isShown,
      () => next.currentTabId,
      () => workbench.currentTab?.kind,
      () => workbench.currentTab?.resourceId,
    ],
    () => {
      if (!workbench.isChat) return
      if (workbench.currentTab) workbench.showTabDocument(workbench.currentTab)
      else if (workbench.isShown) workbench.showDocument('file')
      else workbench.documentKind = 'file'
    },
    { immediate: true },
  )

  // At once, so that whoever opens the workbench can still choose the other pane afterwards.
  watch(
    [isShown, () => workbench.currentTab?.id, () => next.workbenchFocusVersion],
    () => {
      if (workbench.isTabbed && workbench.isShown && workbench.currentTab) workbench.showDocumentPane()
    },
    { flush: 'sync' },
  )

  watch(
    () => next.workspaceRequestVersion,
    () => {
      if (!workbench.isChat || !workbench.sessionId) return
      if (next.workspaceRequestKind === 'directory') workbench.showFileTree()
      else workbench.openWorkbench()
    },
  )

  watch(
    [isShown, () => frame.isWide],
    () => {
      if (workbench.isShown && !frame.isWide) frame.drawerOpen = false
    },
    { flush: 'sync' },
  )
}
