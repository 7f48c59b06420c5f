import { toRaw } from 'vue'
import type { ResearchAsset } from '@/services/api/records/research'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import { contentsOf, settingsSignature, type Contents } from '../editing/contents'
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

  /** Once `save` has succeeded, which the document does not wait for, nothing is left unsaved. */
  function stash(save?: Promise<boolean>) {
    const { asset, assetId } = doc
    if (!asset || doc.isFrozen) return
    stashes.delete(assetId)
    if (!editing.isDirty) return

    const left = { base: asset, contents: { ...editing.contents } }
    const isStillLeft = () => stashes.get(assetId) === left && doc.assetId !== assetId
    stashes.set(assetId, left)
    void save?.then(isSaved => isSaved && isStillLeft() && discard(assetId))
  }

  function discard(assetId: string) {
    stashes.delete(assetId)
    next.updateTab(`${kind}:${assetId}`, { dirty: false, draft: undefined, settingsDraft: undefined })
  }

  /** After a restart only the tab knows of them, and of the revisions that they were based on. */
  function installWithTabDraft(record: ResearchAsset) {
    const tab = toRaw(next.tabs.find(({ id }) => id === `${kind}:${record.id}`))
    if (!tab?.dirty) return editing.install(record)

    const stored = contentsOf(record)
    const left = { ...stored, ...tab.settingsDraft, source: tab.draft ?? stored.source }
    const base = { ...record }
    if (left.source !== stored.source) base.source_revision = tab.sourceRevision ?? record.source_revision
    if (settingsSignature(left) !== settingsSignature(stored)) {
      base.config_revision = tab.configRevision ?? record.config_revision
    }
    editing.install(base, left)
    if (base.source_revision === record.source_revision) return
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
    const sent = { ...conflicts.unconfirmedSaves() }
    conflicts.reconcile(record)
    // A save that went out on leaving may be stored only after this record was read.
    Object.assign(conflicts.unconfirmedSaves(), sent)
  }

  return { stash, discard, install }
}
