/*
 * Runs batches of workspace operations against the gateway, one request at a time, and keeps open
 * file tabs and stored receipts in step with the outcomes. A batch enters through runBatch and
 * passes through sendRemaining and send until finishBatch closes it, or until an item comes back
 * not done. That item stays current; query, skip and keepBoth then settle or change it and carry
 * on with the rest. The isWanted callback is asked again after gateway replies, so that a late
 * reply does not touch a queue it no longer belongs to.
 */
import { computed, reactive, ref } from 'vue'
import { confirmDialog } from '@/components/dialog/dialogs'
import { ApiError } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { WorkspaceOperationRequest, WorkspaceOperationResult } from '@/services/api/records/workspaceFiles'
import { fileNameOf } from '@/stores/next/workbench/paths'
import type { IsWanted } from '@/stores/requestGuard'
import type { Autosave } from '../editor/useAutosave'
import { newFileRequestId } from '../fileRequestId'
import type { PanelContext } from '../panel/context'
import { fileFailureText } from '../panel/usePanelActions'
import { fileTabsUnder, parentOf } from '../pathRules'
import { listAllPaths } from '../tree/listings'
import type { FileTree } from '../tree/useFileTree'
import { numberedPath } from './names'
import type { Receipts } from './useReceipts'

const COLLISION_CODES = ['PATH_EXISTS', 'TARGET_EXISTS']

interface QueuedFileOperation {
  body: WorkspaceOperationRequest
  status: string
  message: string
  done: boolean
  /** The name is in use at the target. */
  collision: boolean
  /** The user could go on typing, so what they were told about unsaved edits no longer holds. */
  wasHalted?: boolean
}

interface Needs extends PanelContext {
  tree: FileTree
  autosave: Autosave
  receipts: Receipts
}

export const removesSource = ({ action }: WorkspaceOperationRequest) => action === 'delete' || action === 'relocate'

/** Only a 409 is told apart. After any other failure the user asks the gateway what became of the request. */
function resultOfFailure(failure: unknown): WorkspaceOperationResult {
  const refusal = failure instanceof ApiError ? failure : undefined
  const status = refusal?.status === 409 ? 'conflict' : 'unknown'
  return { status, message: fileFailureText(failure), code: refusal?.code }
}

export type OperationQueue = ReturnType<typeof useOperationQueue>

/** Sends operations in order and halts at the first that does not complete, until the user says how to go on. */
export function useOperationQueue({ next, view, actions, tree, autosave, receipts }: Needs) {
  const items = ref<QueuedFileOperation[]>([])
  // Overwritten by runBatch even with undefined, so a batch without a callback does not call that
  // of the batch before.
  let onBatchDone: (() => void) | undefined

  // Item order is sending order: with done flags true, true, false, false this is the third item,
  // and marking it done makes the fourth current.
  const current = computed(() => items.value.find(item => !item.done))
  const canKeepBoth = computed(() => {
    const item = current.value
    return item?.status === 'conflict' && item.collision && Boolean(item.body.target_path)
  })

  const tabsUnder = (path: string) => fileTabsUnder(next.tabs, path)

  // Autosave is waited for before it is cancelled, tab by tab, and send awaits the whole loop
  // before its request goes out.
  async function releaseTabs(body: WorkspaceOperationRequest, isWanted: IsWanted): Promise<void> {
    if (!removesSource(body)) return
    for (const { id } of tabsUnder(body.path)) {
      await autosave.waitFor(id)
      if (isWanted()) autosave.cancel(id)
    }
  }

  async function complete(item: QueuedFileOperation, isWanted: IsWanted): Promise<void> {
    const { action, path, target_path } = item.body
    // A run without a halt can move or close the tabs directly. After a halt they may hold new
    // typing, so settleTabs checks the files and asks before it drops edits.
    if (item.wasHalted) await receipts.settleTabs({ action, path, targetPath: target_path }, isWanted)
    else if (action === 'relocate' && target_path) next.relocateFileTabs(path, target_path)
    else if (action === 'delete') tabsUnder(path).forEach(tab => next.closeTab(tab.id))
    // Comes last: if settleTabs throws, the item stays current and the user can query it again.
    item.done = true
  }

  async function confirmContents(item: QueuedFileOperation, asked: WorkspaceOperationResult, isWanted: IsWanted) {
    const content = `目录包含 ${asked.entry_count ?? '多个'} 个项目，确认永久删除？`
    const isConfirmed = await confirmDialog({ title: '确认删除目录内容', content, danger: true })
    if (!isConfirmed || !isWanted()) return null
    item.body = { ...item.body, confirmation_token: asked.confirmation_token }
    return GatewayApi.workspace.operation(item.body)
  }

  async function send(item: QueuedFileOperation, isWanted: IsWanted): Promise<void> {
    await releaseTabs(item.body, isWanted)
    if (!isWanted()) return
    // Stored before the request leaves, so that a lost reply still leaves a receipt to ask the
    // gateway about.
    receipts.record(item.body, 'pending')

    const first = await GatewayApi.workspace.operation(item.body).catch(resultOfFailure)
    // Without a token there is nothing to confirm with, so such a reply is kept as the result and
    // halts the queue.
    const asksBack = isWanted() && first.status === 'requires_confirmation' && first.confirmation_token
    const result = asksBack ? await confirmContents(item, first, isWanted) : first
    if (!isWanted()) return

    // A null result means that the user declined the confirmation: the item counts as skipped and
    // the batch goes on.
    item.status = result?.status ?? 'skipped'
    item.message = result?.message ?? ''
    item.collision = COLLISION_CODES.includes(result?.code ?? '')
    receipts.record(item.body, item.status)
    if (!result) item.done = true
    else if (result.status === 'completed') await complete(item, isWanted)
  }

  async function finishBatch(): Promise<void> {
    const count = (status: string) => items.value.filter(item => item.status === status).length
    if (view.form.reportsProgress) actions.notice = `操作完成：${count('completed')} 项，跳过 ${count('skipped')} 项。`
    else items.value = []
    onBatchDone?.()
    await tree.reload()
  }

  async function sendRemaining(isWanted: IsWanted): Promise<void> {
    // Looks up the current item anew each round, because send marks items done in place. An empty
    // batch goes straight to finishBatch.
    for (let item = current.value; item; item = current.value) {
      await send(item, isWanted)
      // Leaving here passes over finishBatch, so the callback and the tree reload wait until no
      // item is left undone.
      if (!isWanted() || !item.done) return
    }
    await finishBatch()
  }

  const run = (isWanted: IsWanted) => autosave.holdDuring(() => sendRemaining(isWanted))

  /** Replaces the queue. For a caller that holds the panel busy. */
  function runBatch(requests: WorkspaceOperationRequest[], isWanted: IsWanted, onDone?: () => void): Promise<void> {
    items.value = requests.map(body => ({ body, status: 'pending', message: '', done: false, collision: false }))
    onBatchDone = onDone
    return run(isWanted)
  }

  function resumeWith(step: (item: QueuedFileOperation, isWanted: IsWanted) => Promise<void>): Promise<void> {
    const item = current.value
    // Makes complete take the careful way for this item; later items of the batch are still
    // handled directly.
    if (item) item.wasHalted = true
    // Wanted means the same account and this item still queued, so clearing the queue or starting
    // another batch stops the step.
    return actions.runBusy(isSameAccount => item && step(item, () => isSameAccount() && items.value.includes(item)))
  }

  /** What the gateway has not completed is sent again, under its request id. */
  async function query(item: QueuedFileOperation, isWanted: IsWanted): Promise<void> {
    const { status, message } = await GatewayApi.workspace.operationStatus(item.body.request_id)
    if (!isWanted()) return
    Object.assign(item, { status, message })
    if (status === 'conflict') return

    await autosave.holdDuring(async () => {
      // Only a completed status settles the item. With another one it is still not done, so
      // sendRemaining begins with it again.
      if (status === 'completed') await releaseTabs(item.body, isWanted)
      if (!isWanted()) return
      if (status === 'completed') await complete(item, isWanted)
      if (!isWanted()) return
      await sendRemaining(isWanted)
    })
  }

  function skip(item: QueuedFileOperation, isWanted: IsWanted): Promise<void> {
    Object.assign(item, { status: 'skipped', done: true })
    return run(isWanted)
  }

  async function keepBoth(item: QueuedFileOperation, isWanted: IsWanted): Promise<void> {
    const target = item.body.target_path ?? ''
    const taken = await listAllPaths(parentOf(target), isWanted)
    if (!taken) return
    const target_path = numberedPath(parentOf(target), fileNameOf(target), taken)
    // Another target makes this another request, so it gets an id of its own instead of that of
    // the refused one.
    const body = { ...item.body, target_path, request_id: newFileRequestId() }
    Object.assign(item, { body, status: 'pending', message: '', collision: false })
    await run(isWanted)
  }

  function clear() {
    items.value = []
  }

  actions.onAccountChange(clear)

  return reactive({
    items,
    isUnfinished: computed(() => current.value !== undefined),
    canKeepBoth,
    tabsUnder,
    runBatch,
    query: () => resumeWith(query),
    skip: () => resumeWith(skip),
    keepBoth: () => resumeWith(keepBoth),
    cancelRemaining: clear,
  })
}
