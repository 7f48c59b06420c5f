/*
 * Creates an empty asset from a dialog's form, reads it back and opens it as the document. The
 * form goes through a write that can be repeated with the same request id, so a retry after a lost
 * reply does not make a second asset. A guard ties the outcome to the dialog: once that is closed
 * or opened anew, a late result neither opens anything nor shows an error.
 */
import { reactive, ref, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import { useRequestGuard } from '@/stores/requestGuard'
import { ResearchKinds } from '../../kinds'
import type { Context } from '../core/context'
import type { RepeatableWrites } from '../core/repeatableWrites'
import { stepsWhile, type Actions } from '../core/useActions'
import type { NewAssetForm } from '../create/newAssetForm'
import type { OpenDocument } from '../document/useOpenDocument'
import type { DocumentOpening } from '../document/useOpening'

const CreatedNotices = {
  factor: '空因子已创建，请编写并验证源码',
  strategy: '策略已创建，请编写 Python 源码并完成校验。',
}

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  writes: RepeatableWrites
  opening: DocumentOpening
}

/** The dialog that makes a new, empty asset and opens it. */
export function useCreation({ kind, props, api, doc, actions, writes, opening }: Needs) {
  const guard = useRequestGuard()
  const isOpen = ref(false)
  const isCreating = ref(false)
  const errorText = ref('')

  function closeDialog() {
    guard.cancel()
    isOpen.value = false
    isCreating.value = false
    errorText.value = ''
  }

  function newAsset() {
    closeDialog()
    // A newly opened dialog means another asset, even if the same form is filled in again. Retries
    // inside one dialog do not pass here and keep the remembered write.
    writes.forget('create')
    isOpen.value = true
  }

  async function createAsset({ market, codeType, title, description }: NewAssetForm) {
    const inScope = stepsWhile(doc.captureDocument())
    // Spreading false adds nothing, so a strategy is sent without code_type.
    const body = { title, description, market, code: '', ...(kind === 'factor' && { code_type: codeType }) }
    const send = async (request_id: string) => {
      const { id } = await api.create({ ...body, request_id })
      // Thrown inside the send, so that a reply without an id counts as a failed write.
      if (!id) throw new Error('服务端没有返回创建编号')
      return id
    }
    const id = await inScope(writes.sendOnce('create', body, send))
    // If this read fails, the next attempt gets the id from sendOnce and continues here.
    const record = await inScope(api.getSource(id))
    if (record.id !== id) throw new Error('创建对象归属不匹配，请重试读取')
    return record
  }

  async function createFromDialog(form: NewAssetForm) {
    if (isCreating.value) return
    const isWanted = guard.begin()
    isCreating.value = true
    errorText.value = ''
    try {
      const record = await createAsset(form)
      // Has to be asked before closeDialog, which cancels the guard and would turn the answer to
      // false.
      if (!isWanted()) return
      closeDialog()
      await opening.openAsset(record.id, record)
      // Opening takes time, and the user may have gone to another asset or left the view by then.
      if (doc.assetId === record.id && props.active !== false) actions.showNotice(CreatedNotices[kind])
    } catch (error) {
      if (!isWanted()) return
      errorText.value = failureText(error, `创建${ResearchKinds[kind].noun}失败，请重试`)
      // The dialog stays open with its error, ready for another attempt.
      isCreating.value = false
    }
  }

  watch(
    () => props.active,
    active => active === false && closeDialog(),
  )

  return reactive({
    isOpen,
    isCreating,
    errorText,
    newAsset,
    closeDialog,
    createFromDialog,
    clearError: () => void (errorText.value = ''),
  })
}
