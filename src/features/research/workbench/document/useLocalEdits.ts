import type { ResearchAsset } from '@/services/api/records/research'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import { contentsOf, type Contents } from '../editing/contents'
import type { Conflicts } from '../editing/useConflicts'
import type { Editing } from '../editing/useEditing'
import type { OpenDocument } from './useOpenDocument'

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  editing: Editing
  conflicts: Conflicts
}

export type LocalEdits = ReturnType<typeof useLocalEdits>

/** The unsaved edits of documents that the user has left. They come back when the asset is opened again. */
export function useLocalEdits({ kind, next, doc, actions, editing, conflicts }: Needs) {
  const stashes = new Map<string, { base: ResearchAsset; contents: Contents }>()

  function stash() {
    if (!doc.asset || doc.isFrozen) return
    if (editing.isDirty) stashes.set(doc.assetId, { base: doc.asset, contents: { ...editing.contents } })
    else stashes.delete(doc.assetId)
  }

  function discard(assetId: string) {
    stashes.delete(assetId)
    next.updateTab(`${kind}:${assetId}`, { dirty: false, draft: undefined })
  }

  /** After a restart only the tab knows of them: the source, and the revision that it was based on. */
  function installWithTabDraft(record: ResearchAsset) {
    const tab = next.tabs.find(({ id }) => id === `${kind}:${record.id}`)
    const stored = contentsOf(record)
    if (!tab?.dirty || tab.draft === undefined || tab.draft === stored.source) return editing.install(record)

    const { sourceRevision = record.source_revision, draft } = tab
    editing.install({ ...record, source_revision: sourceRevision }, { ...stored, source: draft })
    if (sourceRevision === record.source_revision) return
    actions.showNotice('服务端源码已变化，已保留本地草稿和原版本。保存时会检查版本冲突。')
  }

  /** Puts a freshly read record into the editor, with whatever was left unsaved of it. */
  function install(record: ResearchAsset) {
    const left = stashes.get(record.id)
    if (!left) {
      conflicts.forgetUnconfirmedSaves(record.id)
      return installWithTabDraft(record)
    }
    editing.install(left.base, left.contents)
    conflicts.reconcile(record)
  }

  return { stash, discard, install }
}
