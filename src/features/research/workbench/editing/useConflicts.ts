import { computed, reactive, shallowRef } from 'vue'
import type { ResearchAsset } from '@/services/api/records/research'
import type { OpenDocument } from '../document/useOpenDocument'
import { isConflict, withOwnSaves, type UnconfirmedSaves } from './revisions'
import type { Editing } from './useEditing'

export type Conflicts = ReturnType<typeof useConflicts>

/** Decides what a freshly read record means for the edits. */
export function useConflicts({ doc, editing }: { doc: OpenDocument; editing: Editing }) {
  const conflict = shallowRef<ResearchAsset | null>(null)
  /** By asset, and kept when its document closes: a save may arrive after the user has left. */
  const unconfirmedByAsset = new Map<string, UnconfirmedSaves>()

  function unconfirmedSaves(): UnconfirmedSaves {
    const saves = unconfirmedByAsset.get(doc.assetId) ?? { sources: [], settings: [] }
    unconfirmedByAsset.set(doc.assetId, saves)
    return saves
  }

  function forgetUnconfirmedSaves(assetId: string) {
    unconfirmedByAsset.delete(assetId)
  }

  /** Applies the record, or raises a conflict when that would lose someone's edit. */
  function reconcile(latest: ResearchAsset) {
    if (!doc.asset) return
    const base = withOwnSaves(doc.asset, latest, unconfirmedSaves())
    forgetUnconfirmedSaves(doc.assetId)
    doc.showAsset(base)
    if (editing.isDirty && isConflict(base, latest, editing.contents)) {
      conflict.value = latest
      editing.install(base, editing.contents)
    } else {
      editing.rebase(latest)
    }
  }

  /** The edits stay, now on top of the other editor's record. */
  function keepEdits() {
    if (conflict.value) editing.rebase(conflict.value)
    conflict.value = null
  }

  doc.onClose(() => (conflict.value = null))

  return reactive({
    hasConflict: computed(() => conflict.value !== null),
    unconfirmedSaves,
    forgetUnconfirmedSaves,
    reconcile,
    keepEdits,
  })
}
