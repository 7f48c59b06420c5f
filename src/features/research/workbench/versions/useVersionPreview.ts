/*
 * Loads one version by id and holds it for a dialog, along with the id asked for and any error
 * text. Each preview first closes the former one, and the request guard makes a reply count only
 * while it is still wanted. The id is set before the reply arrives, so an id with neither a
 * version nor an error means a load in progress.
 */
import { reactive, ref, shallowRef, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { ResearchVersion } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { isForeignTo } from '../../kinds'
import type { Context } from '../core/context'
import type { OpenDocument } from '../document/useOpenDocument'
import type { RequestedResult } from '../document/useRequestedResult'
import type { Panes } from '../layout/usePanes'

interface Needs extends Context {
  doc: OpenDocument
  panes: Panes
  requested: RequestedResult
}

export type VersionPreview = ReturnType<typeof useVersionPreview>

/** The version whose frozen source and parameters are shown in a dialog. */
export function useVersionPreview({ api, sessionScopeKey, doc, panes, requested }: Needs) {
  const guard = useRequestGuard(() => doc.scopeKey)
  const versionId = ref('')
  const version = shallowRef<ResearchVersion | null>(null)
  const errorText = ref('')

  // Cancelling keeps a late reply from filling the refs that are emptied here.
  function close() {
    guard.cancel()
    versionId.value = ''
    version.value = null
    errorText.value = ''
  }

  /** For the user: a link's version must not come up again with the next visit. */
  function dismiss() {
    requested.withdraw(doc.assetId)
    close()
  }

  async function previewVersion(id: string) {
    close()
    const isWanted = guard.begin()
    versionId.value = id
    panes.show('versions')
    try {
      const record = await api.version(id)
      if (!isWanted()) return
      // A record with another id, or one foreign to the open asset, is never shown: the throw
      // takes it down the same path as a failed read.
      if (record.id !== id || isForeignTo(record, doc.assetId)) throw new Error('版本归属不匹配')
      version.value = record
    } catch (error) {
      if (isWanted()) errorText.value = failureText(error, '版本读取失败')
    }
  }

  doc.onClose(close)
  // Repeats a preview that has an id but no record yet, also after an error; a version already
  // shown is left alone.
  watch(sessionScopeKey, () => versionId.value && !version.value && previewVersion(versionId.value))

  return reactive({ versionId, version, errorText, previewVersion, dismiss })
}
