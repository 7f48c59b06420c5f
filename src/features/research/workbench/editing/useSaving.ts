import { computed, reactive, ref, watch } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { ApiError } from '@/services/api/apiError'
import { failureText } from '@/services/api/errorText'
import type { ResearchAsset } from '@/services/api/records/research'
import type { IsWanted } from '@/stores/requestGuard'
import { ResearchKinds } from '../../kinds'
import type { Context } from '../core/context'
import type { RepeatableWrites } from '../core/repeatableWrites'
import { stepsWhile, type Actions, type InScope } from '../core/useActions'
import type { OpenDocument } from '../document/useOpenDocument'
import type { Settings } from './contents'
import { hasSameRevisions, withRepliedSettings, withSavedSource, withSourceOf } from './revisions'
import type { FactorBindings } from './useFactorBindings'
import type { Conflicts } from './useConflicts'
import type { Editing } from './useEditing'
import { useOtherEditors } from './useOtherEditors'

const AUTOSAVE_DELAY_MS = 900

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  writes: RepeatableWrites
  editing: Editing
  conflicts: Conflicts
  bindings: FactorBindings
}

export type Saving = ReturnType<typeof useSaving>

/** Writes the edits to the gateway: by itself after a pause, or when asked. */
export function useSaving(needs: Needs) {
  const { kind, props, api, doc, actions, writes, editing, conflicts, bindings } = needs
  const isSaving = ref(false)
  const saveError = ref('')
  const timer = useDelay(autosave, AUTOSAVE_DELAY_MS)
  const otherEditors = useOtherEditors({ ...needs, isSaving: () => isSaving.value })
  let lastSave: Promise<unknown> = Promise.resolve()

  const saveStatus = computed(() => {
    if (conflicts.hasConflict) return '存在并发修改'
    if (isSaving.value) return '正在保存…'
    if (saveError.value) return '保存失败，重试'
    if (editing.isDirty) return '未保存'
    return doc.asset?.parameter_validation?.status === 'invalid' ? '草稿已保存，参数待修正' : '已保存'
  })

  /** Never null during a save: closing the document ends the save's scope. */
  const base = () => doc.asset as ResearchAsset

  function hasUnconfirmedSaves(): boolean {
    const { sources, settings } = conflicts.unconfirmedSaves()
    return sources.length + settings.length > 0
  }

  function sendSource(code: string) {
    const { id, source_revision } = base()
    const body = { base_source_revision: source_revision, code }
    conflicts.unconfirmedSaves().sources.push(code)
    return writes.sendOnce('source', [id, body], request_id => api.saveSource(id, { request_id, ...body }))
  }

  async function saveSource(inScope: InScope) {
    const { source } = editing.contents
    const reply = await inScope(sendSource(source))
    writes.forget('source')
    conflicts.unconfirmedSaves().sources = []

    const saved = withSavedSource(base(), reply, source)
    doc.showAsset(saved)
    editing.rebase(editing.isConfigDirty ? saved : withRepliedSettings(saved, reply))
    otherEditors.noteRevisions(reply)
  }

  async function sendSettings(sent: Settings) {
    const { id, config_revision } = base()
    const body = {
      base_config_revision: config_revision,
      title: sent.title.trim(),
      description: sent.description,
      parameters_draft: sent.parameters,
      ...(kind === 'strategy' && { factor_binding: bindings.factorBindingBody() }),
    }
    conflicts.unconfirmedSaves().settings.push(sent)
    return writes.sendOnce('settings', [id, body], request_id =>
      api.patch(id, kind === 'strategy' ? { request_id, ...body } : body),
    )
  }

  async function saveSettings(inScope: InScope) {
    const sent = { ...editing.contents }
    const reply = await inScope(sendSettings(sent))
    writes.forget('settings')
    conflicts.unconfirmedSaves().settings = []
    saveError.value = ''

    editing.rebase(withSourceOf(reply, base()), { ...sent, source: base().code ?? '' })
    otherEditors.noteRevisions(reply)
  }

  /** A 409 is also the answer to a taken name, and to the repetition of a save whose reply was lost. */
  async function explainRefusal(message: string, isWanted: IsWanted) {
    const latest = await api.getSource(doc.assetId).catch(() => null)
    if (!isWanted()) return
    if (!latest) saveError.value = `${message}，无法读取最新版本，请重试`
    else if (hasSameRevisions(latest, base())) saveError.value = message
    else conflicts.reconcile(latest)
  }

  async function saveEdits(): Promise<boolean> {
    const isWanted = doc.captureScope()
    const inScope = stepsWhile(isWanted)
    isSaving.value = true
    saveError.value = ''
    try {
      // The user took an edit back that the gateway may have stored all the same.
      if (!editing.isDirty && hasUnconfirmedSaves()) conflicts.reconcile(await inScope(api.getSource(doc.assetId)))
      if (editing.isSourceDirty && !conflicts.hasConflict) await saveSource(inScope)
      if (editing.isConfigDirty && !conflicts.hasConflict) await saveSettings(inScope)
      return !conflicts.hasConflict
    } catch (error) {
      if (!isWanted()) return false
      const message = failureText(error, '自动保存失败')
      if (error instanceof ApiError && error.status === 409) await explainRefusal(message, isWanted)
      else saveError.value = message
      return isWanted() && !editing.isDirty && !saveError.value
    } finally {
      isSaving.value = false
      if (!saveError.value) scheduleAutosave()
    }
  }

  /**
   * For a document that closes before the pause is over: source and settings go out at once. False when something stays
   * unsaved. The document knows its own saves when it opens again.
   */
  async function saveBeforeClosing(): Promise<boolean> {
    if (doc.isReadOnly || conflicts.hasConflict || isSaving.value || actions.isBusy) return false
    const source = editing.isSourceDirty && sendSource(editing.contents.source)
    const settings = editing.isConfigDirty && sendSettings({ ...editing.contents })
    return Promise.all([source, settings]).then(
      () => true,
      () => false,
    )
  }

  /** Also while the document is hidden: whoever turns to the chat may ask the agent to run what they have changed. */
  function scheduleAutosave() {
    timer.cancel()
    if (!doc.asset || doc.isReadOnly || conflicts.hasConflict) return
    if (editing.isDirty || hasUnconfirmedSaves()) timer.restart()
  }

  /** Never rejects. False when something could not be saved, or not now. */
  async function autosave(): Promise<boolean> {
    timer.cancel()
    if (!doc.asset || doc.isReadOnly || conflicts.hasConflict) return !conflicts.hasConflict
    if (isSaving.value || actions.isBusy) {
      scheduleAutosave()
      return false
    }
    const outcome = saveEdits()
    lastSave = outcome
    return outcome
  }

  async function save() {
    if (isSaving.value || doc.isReadOnly) return
    timer.cancel()
    if (!editing.contents.title.trim()) return actions.showError(`请输入${ResearchKinds[kind].noun}名称`)
    actions.clearMessages()
    if (await autosave()) actions.showNotice('已保存')
  }

  async function keepLocalDraft() {
    conflicts.keepEdits()
    await autosave()
  }

  doc.onClose(() => {
    timer.cancel()
    saveError.value = ''
  })
  watch(
    [() => doc.assetId, () => editing.contents.source, () => editing.signature, () => props.active],
    scheduleAutosave,
  )
  // "已保存" must not stand above text that is not.
  watch(
    () => editing.isDirty,
    isDirty => isDirty && actions.noticeText === '已保存' && actions.showNotice(''),
  )

  return reactive({
    isSaving,
    saveError,
    saveStatus,
    scheduleAutosave,
    autosave,
    save,
    saveBeforeClosing,
    saveSettings,
    keepLocalDraft,
    /** Settles once no save is on the wire. */
    whenSettled: () => lastSave,
    noteOutsideChange: otherEditors.noteChange,
    atRevisions: otherEditors.atRevisions,
  })
}
