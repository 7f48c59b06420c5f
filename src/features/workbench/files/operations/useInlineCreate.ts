/*
 * Runs the form that creates a file or folder within the tree. begin opens it, type changes the
 * name, and submit sends a request that the form then holds until the outcome is certain. While a
 * request is held, a further submit asks for its status first and sends it again, under the same
 * id, only if the gateway does not know it. Receipts record the steps, and an account change
 * discards the form.
 */
import { reactive, ref } from 'vue'
import { isClearRefusal, isFinalRefusal } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { WorkspaceOperationRequest } from '@/services/api/records/workspaceFiles'
import { newFileRequestId } from '../fileRequestId'
import type { PanelContext } from '../panel/context'
import { fileFailureText } from '../panel/usePanelActions'
import { isEntryBusy, isWritableLocation, joinPath } from '../pathRules'
import type { FileTree } from '../tree/useFileTree'
import { isValidNewName } from './names'
import type { Receipts } from './useReceipts'

interface CreateForm {
  isDirectory: boolean
  parent: string
  name: string
  error: string
  isBusy: boolean
  /** Held from the first try until its outcome is known. The name cannot change meanwhile. */
  request: WorkspaceOperationRequest | null
}

interface Needs extends PanelContext {
  tree: FileTree
  receipts: Receipts
}

export type InlineCreate = ReturnType<typeof useInlineCreate>

/** The form for a new file or folder. */
export function useInlineCreate({ actions, tree, receipts }: Needs) {
  const form = ref<CreateForm | null>(null)
  /** Goes up whenever the form's field should take the focus again. */
  const focusCount = ref(0)

  // An empty string means that the parent will do. A parent that the tree does not list is judged
  // by its path alone.
  function refusalOfParent(parent: string): string {
    const entry = tree.findEntry(parent)
    if (entry && isEntryBusy(entry)) return '目录复制尚未完成，请先恢复复制'
    return entry?.read_only || !isWritableLocation(parent) ? '当前目录不可写' : ''
  }

  function begin(isDirectory: boolean, parent: string) {
    if (actions.isBusy) return
    const open = form.value
    const isAnotherOpen = open && (open.parent !== parent || open.isDirectory !== isDirectory)
    // Also clears an older error when nothing stands in the way.
    actions.error = refusalOfParent(parent) || (isAnotherOpen ? '请先完成或取消当前新建操作' : '')
    if (actions.error) return

    // Beginning again with the same parent and kind keeps the form and the name typed so far, and
    // just moves the focus.
    form.value ??= { isDirectory, parent, name: '', error: '', isBusy: false, request: null }
    focusCount.value += 1
    if (parent !== tree.directory && !tree.isExpanded(parent)) void tree.toggleDirectory(parent)
  }

  function refusalOfName(parent: string, name: string): string {
    if (!isValidNewName(name)) return '请输入有效名称，不允许包含路径分隔符'
    // Catches the names that the tree has loaded; for others the gateway's refusal has to do.
    if (tree.findEntry(joinPath(parent, name))) return '此名称已存在，请输入其他名称'
    return isWritableLocation(parent) ? '' : '只能在可写目录中创建文件'
  }

  function requestOf({ isDirectory, parent, name }: CreateForm): WorkspaceOperationRequest {
    // Makes a new id at each call, so it is called once per attempt at a name; repetitions reuse
    // the held request.
    const request = { path: joinPath(parent, name.trim()), request_id: newFileRequestId() }
    return isDirectory ? { action: 'create_directory', ...request } : { action: 'create_file', content: '', ...request }
  }

  /** The outcome is certain: the form closes, or takes another name. */
  async function settle(open: CreateForm, request: WorkspaceOperationRequest, status: string, error: string) {
    receipts.record(request, status)
    // Releasing the request unlocks the name, and the next submit gets a new id.
    if (status !== 'completed') return void Object.assign(open, { request: null, error })
    form.value = null
    actions.notice = open.isDirectory ? '已新建文件夹' : '已新建文件'
    // The entry exists by now, so a failed reload is shown on its own and does not reopen the
    // form.
    await tree.reload().catch(actions.showFailure)
  }

  async function send(open: CreateForm, request: WorkspaceOperationRequest, isFirstTry: boolean): Promise<void> {
    // Recorded before sending, so that a lost reply still leaves a trace to ask about.
    receipts.record(request, 'pending')
    try {
      const { status, message } = await GatewayApi.workspace.operation(request)
      // An account change during the wait removes the form, and a late reply must not touch what
      // came after it.
      if (form.value !== open) return
      if (status === 'pending' || status === 'unknown') open.error = message || '操作结果待确认，请重试查询或恢复'
      else await settle(open, request, status, message || '操作未完成，可修改名称后重试')
    } catch (failure) {
      if (form.value !== open) return
      // On a repetition the earlier send may still have counted, so a stricter test applies. A 429
      // then keeps the request, where dropping it could lead to a second create under a new id.
      const isRefused = isFirstTry ? isClearRefusal(failure) : isFinalRefusal(failure)
      if (isRefused) return settle(open, request, 'failed', fileFailureText(failure))
      open.error = fileFailureText(failure)
      receipts.record(request, 'unknown')
    }
  }

  /** Sends again only what the gateway has never heard of. A question that fails says nothing about the request. */
  async function recover(open: CreateForm, request: WorkspaceOperationRequest): Promise<void> {
    try {
      const { status, message } = await GatewayApi.workspace.operationStatus(request.request_id)
      if (form.value !== open) return
      if (status === 'unknown') await send(open, request, false)
      else if (status === 'pending') open.error = '操作仍在处理中，请稍后重试查询'
      else await settle(open, request, status, message || '操作未完成，请修改名称后重试')
    } catch (failure) {
      open.error = fileFailureText(failure)
    }
  }

  async function submit(): Promise<void> {
    const open = form.value
    if (!open || open.isBusy || actions.isBusy) return
    // A held request skips the name check: its own file may exist by now and would be refused as a
    // duplicate.
    open.error = open.request ? '' : refusalOfName(open.parent, open.name.trim())
    if (open.error) return

    open.isBusy = true
    // The request is stored before it is sent, which locks the name from the first moment.
    await (open.request ? recover(open, open.request) : send(open, (open.request = requestOf(open)), true))
    open.isBusy = false
    // The field takes the focus when its name can be edited again, not while a request is held.
    if (form.value === open && !open.request) focusCount.value += 1
  }

  function type(name: string) {
    if (form.value && !form.value.request) Object.assign(form.value, { name, error: '' })
  }

  function cancel() {
    // Cancelling has no effect while a submit is running; afterwards it also drops a held request.
    if (!form.value?.isBusy) form.value = null
  }

  actions.onAccountChange(() => (form.value = null))

  return reactive({ form, focusCount, begin, type, submit, cancel })
}
