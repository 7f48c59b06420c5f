/*
 * Holds the dialog state for naming a run as a version, sends that version, and restores a version
 * or a run over the document's source and parameters. Both writes run inside actions.runAction and
 * go through writes.sendOnce with a key made from their content. The key is forgotten only after
 * the follow-up reads have succeeded. A restore waits for pending saves before it reads the
 * revisions that it sends.
 */
import { computed, reactive, ref } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { ResearchAsset } from '@/services/api/records/research'
import { isRestorableRun } from '../../results/runIdentity'
import type { Context } from '../core/context'
import type { RepeatableWrites } from '../core/repeatableWrites'
import type { Actions } from '../core/useActions'
import { characterCount } from '../create/newAssetForm'
import type { Histories } from '../document/useHistories'
import type { Navigation } from '../document/useNavigation'
import type { OpenDocument } from '../document/useOpenDocument'
import type { Saving } from '../editing/useSaving'
import type { Runs } from '../resultsPane/useRuns'

/**
 * Both limits are inclusive: a name of 120 characters passes, one of 121 does not. The error text
 * in saveVersion repeats the numbers, so they have to change together.
 */
export const VersionLimits = { name: 120, description: 2000 }

const RESTORE_QUESTION = { title: '恢复源码和参数', content: '将覆盖当前源码和参数（包括未保存草稿），是否继续？' }

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  writes: RepeatableWrites
  histories: Histories
  saving: Saving
  runs: Runs
  navigation: Navigation
}

/** Saves a run as a named version, and puts a version or a run back into the document. */
export function useVersions(needs: Needs) {
  const { kind, api, confirm, now, doc, actions, writes, histories, saving, runs, navigation } = needs
  /** The run that the dialog is open for. */
  const runId = ref('')
  const form = reactive({ name: '', description: '' })

  // Measured on the trimmed text, because that is what saveVersion sends.
  const lengths = computed(() => ({
    name: characterCount(form.name.trim()),
    description: characterCount(form.description.trim()),
  }))
  const isTooLong = computed(
    () => lengths.value.name > VersionLimits.name || lengths.value.description > VersionLimits.description,
  )

  function openVersionDialog() {
    // A refused run leaves runId untouched, so no dialog opens for a run that could not be
    // restored later.
    if (!isRestorableRun(kind, runs.run, doc.assetId)) {
      return actions.showError('所选运行缺少完整冻结源码或参数，暂不能保存版本')
    }
    const today = new Date(now())
    actions.clearMessages()
    runId.value = runs.runId
    // getMonth counts from 0, hence the 1 added: 5 March 2025 gives "回测版本 2025/3/5". Other kinds
    // start without a name, and saveVersion does nothing until one is typed.
    form.name = kind === 'strategy' ? `回测版本 ${today.getFullYear()}/${today.getMonth() + 1}/${today.getDate()}` : ''
    form.description = ''
  }

  function closeVersionDialog() {
    runId.value = ''
  }

  async function saveVersion() {
    // The asset id and the body are fixed before the first await, so typing during the request
    // changes neither the key nor what is sent.
    const { assetId } = doc
    const body = { run_id: runId.value, name: form.name.trim(), description: form.description.trim() }
    if (!body.run_id || !body.name) return
    if (isTooLong.value) return actions.showError('版本名称不能超过 120 个字符，描述不能超过 2000 个字符')

    await actions.runAction(async inScope => {
      const create = (request_id: string) => api.createVersion(assetId, { ...body, request_id })
      await inScope(writes.sendOnce('version', [assetId, body], create))
      // Only current_version is taken from the fresh record. The other fields stay as the document
      // holds them, so saving a version does not replace what is being edited.
      const { current_version } = await inScope(api.get(assetId))
      doc.showAsset({ ...(doc.asset as ResearchAsset), current_version })
      await inScope(histories.versions.load())
      closeVersionDialog()
      actions.showNotice('版本已保存')
      writes.forget('version')
    })
  }

  // Throws both when the run cannot be read and when its snapshot is incomplete, which ends a
  // restore before the user is asked and before anything is written.
  async function requireRestorableRun(id: string, assetId: string) {
    const run = await api.runDetail(id).catch(error => {
      throw new Error(failureText(error, '无法核对运行快照'))
    })
    if (!isRestorableRun(kind, run, assetId)) throw new Error('所选运行未包含当前资产的完整源码和参数快照，不能恢复')
  }

  async function restore(from: 'version' | 'run', id: string) {
    if (!doc.asset || doc.isReadOnly) return
    const restoreRun = kind === 'factor' ? api.restoreAnalysis : api.restoreBacktest
    const send = from === 'version' ? api.restoreVersion : restoreRun
    // Declining the question ends the action without an error. This flag, set only after the
    // write, tells that ending from a real restore.
    let isRestored = false

    // The question is part of the action, so that no autosave moves the revisions on while the user thinks.
    const isSameDocument = await actions.runAction(async inScope => {
      await inScope(saving.whenSettled())
      // Read after the pending saves have settled: a save that finished later would outdate the
      // revisions sent below as the expected ones.
      const asset = doc.asset as ResearchAsset
      if (from === 'run') await inScope(requireRestorableRun(id, asset.id))
      if (!(await inScope(confirm(RESTORE_QUESTION)))) return

      // The revisions go into the key as well as the body, so restoring the same version from
      // later revisions has a different key.
      const body = { expected_source_revision: asset.source_revision, expected_config_revision: asset.config_revision }
      const write = writes.sendOnce('restore', [asset.id, from, id, body], request_id =>
        send(asset.id, id, { ...body, request_id }),
      )
      await inScope(saving.atRevisions(write))
      isRestored = true
    })
    if (!isRestored || !isSameDocument) return
    // The restored content exists only on the server until this brings it into the document. If
    // that fails, the key is still there for another try.
    await navigation.useServerVersion()
    writes.forget('restore')
  }

  doc.onClose(closeVersionDialog)

  return reactive({ runId, form, lengths, isTooLong, openVersionDialog, closeVersionDialog, saveVersion, restore })
}
