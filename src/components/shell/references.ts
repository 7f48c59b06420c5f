/*
 * Turns a library item or a workbench tab into a reference in the store, then shows the chat and
 * closes the workbench. Both ways end in the same closing step, which is also returned for callers
 * that add their references themselves.
 */
import type { LibraryItem } from '@/features/workbench/contracts'
import type { ResearchAssetKind } from '@/services/api/records/research'
import type { NextStore } from '@/stores/next'
import type { WorkspaceTab } from '@/stores/next/workbench/types'

/** Puts what the user points at in a panel into the composer, and brings the composer into view. */
export function createReferences(next: NextStore, closeWorkbench: () => void) {
  function finishReference() {
    next.showPage('chat')
    closeWorkbench()
  }

  function referenceLibraryItem(kind: ResearchAssetKind, item: LibraryItem) {
    next.addReferences({ assets: [{ kind, id: item.id, title: item.title }] })
    finishReference()
  }

  // A tab without the path or resource id its kind needs, or of another kind, adds nothing but
  // still leads to the chat.
  function referenceWorkbenchTab({ kind, path, resourceId, title }: WorkspaceTab) {
    if (kind === 'file' && path) {
      next.addReferences({ workspace: [{ kind, path, name: title }] })
    } else if ((kind === 'factor' || kind === 'strategy') && resourceId) {
      next.addReferences({ assets: [{ kind, id: resourceId, title }] })
    }
    finishReference()
  }

  return { finishReference, referenceLibraryItem, referenceWorkbenchTab }
}
