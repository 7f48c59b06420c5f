import { watch } from 'vue'
import { usePollingWhile } from '@/components/timing/usePolling'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { IsWanted } from '@/stores/requestGuard'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { ignore } from '@/utils/attempt'
import { isTextPath } from '../editor/fileTypes'
import type { Autosave } from '../editor/useAutosave'
import type { Preview } from '../previews/useFilePreview'
import type { FileTree } from '../tree/useFileTree'
import type { PanelContext } from './context'

const PAUSE_MS = 15_000
const PAUSE_DURING_RUN_MS = 5_000

interface Needs extends PanelContext {
  tree: FileTree
  autosave: Autosave
  preview: Preview
}

/** Notices what the agent or another device changes in the directories and the file that are on screen. */
export function useRevisionPoll({ next, view, tree, autosave, preview }: Needs): void {
  /** With the etag that the tab had then: a run's announcement can put an older text back into it. */
  const lastSeen = new WeakMap<WorkspaceTab, { revision: string; etag?: string }>()
  let isDueAtOnce = false

  async function checkTree(isWanted: IsWanted): Promise<void> {
    if (!view.isNavigationVisible || tree.isSearching) return
    const revisions = await GatewayApi.workspace.treeRevisions(tree.watchedDirectories())
    if (isWanted()) await tree.reloadChanged(revisions)
  }

  async function updatePreview(tab: WorkspaceTab, revision: string): Promise<boolean> {
    if (preview.content?.revision === revision) return true
    // The first look cannot tell whether the file changed, so it leaves the user on their page.
    const hasChanged = lastSeen.has(tab)
    return preview.refresh(hasChanged ? 0 : preview.page.offset)
  }

  async function checkFile(isWanted: IsWanted): Promise<void> {
    const tab = view.currentTab
    if (!view.isDocumentVisible || !tab?.path || tab.toolPreview) return
    const revisions = await GatewayApi.workspace.fileRevisions([tab.path])
    const revision = revisions.find(({ path, status }) => path === tab.path && status === 'file')?.revision
    const seen = lastSeen.get(tab)
    if (!isWanted() || !revision || (seen?.revision === revision && seen.etag === tab.etag)) return

    const isPreviewed = tab.draft === undefined && !isTextPath(tab.path)
    const isUpToDate = await (isPreviewed ? updatePreview(tab, revision) : autosave.reconcile(tab.id, isWanted))
    if (isUpToDate) lastSeen.set(tab, { revision, etag: tab.etag })
  }

  const poller = usePollingWhile(
    () => view.isPageVisible && view.isActive,
    isWanted => {
      isDueAtOnce = false
      return Promise.all([checkTree(isWanted).catch(ignore), checkFile(isWanted).catch(ignore)])
    },
    { startsWithPause: true, pauseMs: () => (isDueAtOnce ? 0 : next.running ? PAUSE_DURING_RUN_MS : PAUSE_MS) },
  )

  watch(
    () => view.isPageVisible,
    isVisible => (isDueAtOnce ||= !isVisible),
    { flush: 'sync' },
  )
  watch(
    [
      () => view.phonePane,
      () => tree.directory,
      () => view.currentTab?.id,
      () => next.generation,
      () => next.session?.id,
      () => next.running,
    ],
    poller.restart,
  )
  // A run has told of a new version of the file on screen.
  watch([() => view.currentTab, () => view.currentTab?.needsValidation], ([tab, isInDoubt], [earlierTab]) => {
    if (tab !== earlierTab || !isInDoubt) return
    isDueAtOnce = true
    poller.restart()
  })
}
