import type { LibraryItem } from '@/features/workbench/contracts'
import type { NextStore } from '@/stores/next'
import type { ResearchTabKind, WorkspaceTab } from '@/stores/next/workbench/types'

/** Puts what the user points at in a panel into the composer, and brings the composer into view. */
export function createReferences(next: NextStore, closeWorkbench: () => void) {
  function finishReference() {
    next.currentPage = 'chat'
    closeWorkbench()
  }

  function addAssetReference(kind: ResearchTabKind, id: string, title: string) {
    const isKnown = next.assetReferences.some(reference => reference.kind === kind && reference.id === id)
    if (!isKnown) next.assetReferences.push({ kind, id, title })
  }

  function addFileReference(path: string, name: string) {
    const isKnown = next.workspaceReferences.some(reference => reference.path === path)
    if (!isKnown) next.workspaceReferences.push({ kind: 'file', path, name })
  }

  function referenceLibraryItem(kind: ResearchTabKind, item: LibraryItem) {
    addAssetReference(kind, item.id, item.title)
    finishReference()
  }

  function referenceWorkbenchTab({ kind, path, resourceId, title }: WorkspaceTab) {
    if (kind === 'file' && path) addFileReference(path, title)
    else if ((kind === 'factor' || kind === 'strategy') && resourceId) addAssetReference(kind, resourceId, title)
    finishReference()
  }

  return { finishReference, referenceLibraryItem, referenceWorkbenchTab }
}
