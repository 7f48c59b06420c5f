/*
 * Carries out what the user does to tree entries: copy, cut, paste, rename, delete, download and
 * resuming a copy. Moves and deletes first ask about unsaved tabs, then wait until the panel is
 * free and go to the operation queue as a batch of one. The clipboard lives here and is shared by
 * take and paste. Methods that ask a question remember the account beforehand and stop if it has
 * changed by the time of the answer.
 */
import { reactive, shallowRef } from 'vue'
import { confirmDialog, promptDialog } from '@/components/dialog/dialogs'
import { downloadWorkspaceFiles } from '@/features/conversation/transfer/downloads'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { WorkspaceEntry, WorkspaceOperationRequest } from '@/services/api/records/workspaceFiles'
import type { Autosave } from '../editor/useAutosave'
import { newFileRequestId } from '../fileRequestId'
import type { PanelContext } from '../panel/context'
import { copyAndTell } from '../panel/usePanelActions'
import { isAtOrUnder, isWritableLocation, joinPath, parentOf } from '../pathRules'
import { listAllPaths } from '../tree/listings'
import type { FileTree } from '../tree/useFileTree'
import { duplicatePath, isValidNewName, leavesDirectory } from './names'
import { removesSource, type OperationQueue } from './useOperationQueue'

export type ClipboardAction = 'copy' | 'relocate'

interface Needs extends PanelContext {
  tree: FileTree
  autosave: Autosave
  queue: OperationQueue
}

function requestFor(action: WorkspaceOperationRequest['action'], path: string, target_path?: string) {
  return { action, path, target_path, request_id: newFileRequestId() }
}

export type FileOperations = ReturnType<typeof useFileOperations>

/** What the user does to an entry of the tree, with the questions that come first. */
export function useFileOperations({ actions, tree, autosave, queue }: Needs) {
  const clipboard = shallowRef<{ action: ClipboardAction; entry: WorkspaceEntry } | null>(null)

  const unsavedTabsUnder = (path: string) => queue.tabsUnder(path).filter(tab => tab.dirty)

  function refuse(message: string) {
    actions.error = message
  }

  async function mayTouchUnsavedTabs(request: WorkspaceOperationRequest): Promise<boolean> {
    const { action, path, target_path = '' } = request
    // Moving "x" to "y" is refused while "y/a.py" has unsaved text, as two drafts would claim one
    // path. Tabs under the source move along and do not count.
    if (action === 'relocate' && unsavedTabsUnder(target_path).some(tab => !isAtOrUnder(tab.path, path))) {
      refuse('目标位置存在未保存文件，请先保存或关闭目标标签再移动。')
      return false
    }
    // A request that leaves its source in place counts 0 and asks nothing.
    const count = removesSource(request) ? unsavedTabsUnder(path).length : 0
    const content = `所选操作影响 ${count} 个未保存文件。删除将丢弃这些编辑，移动将保留编辑并改变保存路径，是否继续？`
    return count === 0 || confirmDialog({ title: '处理未保存修改', content, danger: action === 'delete' })
  }

  async function start(request: WorkspaceOperationRequest, onDone?: () => void): Promise<void> {
    // Captured before the first wait and checked after the last, so a request confirmed in one
    // account is not sent in another.
    const isSameAccount = actions.captureAccount()
    if (!(await mayTouchUnsavedTabs(request))) return
    // The panel may have begun to load something while the user was asked, and their answer must not get lost.
    await actions.whenFree()
    if (isSameAccount()) await actions.runBusy(isWanted => queue.runBatch([request], isWanted, onDone))
  }

  function take(action: ClipboardAction, entry: WorkspaceEntry) {
    clipboard.value = { action, entry }
    actions.notice = `已${action === 'relocate' ? '剪切' : '复制'} 1 项，请进入目标目录后粘贴。`
  }

  async function paste(directory: string): Promise<void> {
    // Kept as an object so that later steps can tell whether the clipboard still holds this very
    // entry.
    const held = clipboard.value
    if (!held || actions.isBusy) return
    if (!isWritableLocation(directory)) return refuse('当前目录不可写')
    const { path, name } = held.entry
    const target = joinPath(directory, name)

    if (held.action === 'relocate') {
      if (target === path) return refuse('剪切项目已经位于当前目录')
      // Clears the clipboard once the move is done, unless the user has taken something else
      // meanwhile. A copy stays, so it can be pasted again.
      return start(requestFor('relocate', path, target), () => clipboard.value === held && (clipboard.value = null))
    }
    // The name may be in use in the other directory; that collision is left to the queue.
    if (target !== path) return start(requestFor('copy', path, target))
    await actions.runBusy(async isWanted => {
      // A copy beside its source needs a new name, and so every path in the directory: "a.txt"
      // becomes "a 副本.txt", or "a 副本 2.txt" if that is taken. No list means no copy.
      const taken = await listAllPaths(directory, () => isWanted() && clipboard.value === held)
      if (taken) await queue.runBatch([requestFor('copy', path, duplicatePath(directory, name, taken))], isWanted)
    })
  }

  async function rename({ path, name }: WorkspaceEntry): Promise<void> {
    const isSameAccount = actions.captureAccount()
    const newName = (await promptDialog({ title: '重命名', defaultValue: name, placeholder: '名称' }))?.trim()
    // A cancelled dialog, an empty name and an unchanged one all end here without a message.
    if (!newName || newName === name || !isSameAccount()) return
    if (leavesDirectory(newName)) return refuse('名称不能包含路径分隔符')
    // The dialog's field takes line breaks, and a tab with such a path would not survive a restart.
    if (!isValidNewName(newName)) return refuse('名称不能包含换行或控制字符')
    await start(requestFor('relocate', path, joinPath(parentOf(path), newName)))
  }

  async function remove({ path, name }: WorkspaceEntry): Promise<void> {
    const isSameAccount = actions.captureAccount()
    const isConfirmed = await confirmDialog({ title: '永久删除', content: `确认永久删除“${name}”？`, danger: true })
    // If the entry has unsaved tabs, start asks a second question about them.
    if (isConfirmed && isSameAccount()) await start(requestFor('delete', path))
  }

  /** Saves first, so that the download holds what the user sees. */
  function download({ path }: WorkspaceEntry): Promise<void> {
    return actions.runBusy(async isWanted => {
      for (const tab of unsavedTabsUnder(path)) {
        // A save already in flight may hold older text, so it is awaited before the current text
        // is saved.
        await autosave.waitFor(tab.id)
        if (!isWanted()) return
        await autosave.save(tab.id)
        // One draft that stays unsaved stops the whole download.
        if (tab.dirty) throw new Error('请先保存所选文件中的修改')
      }
      if (isWanted()) await downloadWorkspaceFiles([path])
    })
  }

  async function resumeCopy(entry: WorkspaceEntry): Promise<void> {
    const { operation_request_id: request_id, source_path: path, target_path } = entry
    // Matches the menu, which labels this item as copying the path when there is a conflict.
    if (entry.operation_status === 'conflict') return copyAndTell(entry.path)
    if (!request_id || !path || !target_path) return

    await actions.runBusy(async isWanted => {
      // Asks before sending, because the copy may have finished or failed since the tree was
      // loaded.
      const { status, message } = await GatewayApi.workspace.operationStatus(request_id)
      if (!isWanted()) return
      if (status === 'pending' || status === 'unknown') {
        // Uses the id from the entry, not a new one, so the gateway continues the copy that it
        // knows.
        return queue.runBatch([{ action: 'copy', path, target_path, request_id }], isWanted)
      }
      if (status !== 'completed') refuse(message || '此复制请求已与来源冲突，删除未完成目标后重新复制')
      await tree.reload()
    })
  }

  // A path taken in one account must not be pasted in another.
  actions.onAccountChange(() => (clipboard.value = null))

  return reactive({ clipboard, take, paste, rename, remove, download, resumeCopy })
}
