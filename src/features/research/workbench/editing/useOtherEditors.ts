import { ref, watch } from 'vue'
import { ApiError } from '@/services/api/apiError'
import { errorText } from '@/services/api/errorText'
import { useRequestGuard } from '@/stores/requestGuard'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import type { OpenDocument } from '../document/useOpenDocument'
import type { Conflicts } from './useConflicts'
import type { Editing } from './useEditing'

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  editing: Editing
  conflicts: Conflicts
  isSaving(): boolean
}

interface Revisions {
  source_revision?: number
  config_revision?: number
}

/** Shows in place what the agent or another device has saved. A document with edits learns of it by its next save. */
export function useOtherEditors({ api, isShown, doc, actions, editing, conflicts, isSaving }: Needs) {
  const guard = useRequestGuard(() => doc.scopeKey)
  const isBehind = ref(false)

  const isAtRest = () => isShown() && !editing.isDirty && !isSaving() && !actions.isBusy

  function noteRevisions({ source_revision = 0, config_revision = 0 }: Revisions) {
    const { asset } = doc
    if (!asset || doc.isFrozen) return
    if (source_revision > asset.source_revision || config_revision > asset.config_revision) noteChange()
  }

  function noteChange() {
    isBehind.value = true
    void catchUp()
  }

  async function catchUp() {
    if (!isBehind.value || !isAtRest()) return
    const isWanted = guard.begin()
    const base = doc.asset
    try {
      const latest = await api.getSource(doc.assetId)
      if (!isWanted() || !isAtRest() || doc.asset !== base) return
      isBehind.value = false
      conflicts.reconcile(latest)
    } catch (error) {
      if (isWanted()) actions.showError(errorText(error))
    }
  }

  /** For a write that names the document's revisions: after a refusal the next try has the present ones. */
  async function atRevisions<Reply>(write: Promise<Reply>): Promise<Reply> {
    const isSameDocument = doc.captureDocument()
    try {
      return await write
    } catch (error) {
      if (error instanceof ApiError && error.status === 409 && isSameDocument()) noteChange()
      throw error
    }
  }

  doc.onClose(() => (isBehind.value = false))
  watch([isAtRest, () => doc.scopeKey], catchUp)
  // At once: the next keystroke writes the editor's revisions back into the tab.
  watch(
    [() => doc.tab?.sourceRevision, () => doc.tab?.configRevision],
    ([source_revision, config_revision]) => noteRevisions({ source_revision, config_revision }),
    { flush: 'sync' },
  )

  return { noteRevisions, noteChange, atRevisions }
}
