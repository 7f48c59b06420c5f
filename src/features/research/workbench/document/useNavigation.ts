import type { Context } from '../core/context'
import type { Editing } from '../editing/useEditing'
import type { Saving } from '../editing/useSaving'
import type { Runs } from '../resultsPane/useRuns'
import type { Panes } from '../layout/usePanes'
import type { OpenDocument } from './useOpenDocument'
import type { DocumentOpening } from './useOpening'
import type { RequestedResult } from './useRequestedResult'

interface Needs extends Context {
  doc: OpenDocument
  panes: Panes
  requested: RequestedResult
  editing: Editing
  saving: Saving
  runs: Runs
  opening: DocumentOpening
}

export type Navigation = ReturnType<typeof useNavigation>

/** The user's own moves between the library and the documents. */
export function useNavigation({ doc, panes, requested, editing, saving, runs, opening }: Needs) {
  async function backToLibrary() {
    if (doc.isFrozen) return
    const isSameDocument = doc.captureDocument()
    await saving.whenSettled()
    // Saves again as long as something was typed during the save.
    while (isSameDocument() && editing.isDirty && !doc.isReadOnly) {
      const sent = [editing.contents.source, editing.signature].join()
      if (!(await saving.autosave())) return
      if (sent === [editing.contents.source, editing.signature].join()) break
    }
    if (isSameDocument()) opening.closeDocument()
  }

  async function openParameters(assetId: string) {
    runs.stayOnSettings()
    requested.withdraw(assetId)
    panes.show('code')
    await opening.openAsset(assetId)
  }

  /** Drops the edits and shows what the gateway holds. */
  async function useServerVersion() {
    const { assetId } = doc
    opening.discardDocument()
    await openParameters(assetId)
  }

  return { backToLibrary, openParameters, useServerVersion }
}
