/*
 * Stores receipts of file operations and, when the user asks about one, brings the open tabs in
 * line with what the gateway reports. record writes through to the store, whose list feeds
 * unfinished. query looks up the status, lets settleTabs close or move tabs once the operation has
 * completed, and then stores the new status. The operation queue uses the same settleTabs for
 * items that halted.
 */
import { computed, reactive } from 'vue'
import { confirmDialog } from '@/components/dialog/dialogs'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { WorkspaceOperationRequest } from '@/services/api/records/workspaceFiles'
import { movedPath } from '@/stores/next/workbench/paths'
import type { FileOperationReceipt, WorkspaceTab } from '@/stores/next/workbench/types'
import type { IsWanted } from '@/stores/requestGuard'
import type { Autosave } from '../editor/useAutosave'
import type { PanelContext } from '../panel/context'
import { fileTabsUnder } from '../pathRules'

type Operation = Pick<FileOperationReceipt, 'action' | 'path' | 'targetPath'>

const FINISHED_STATUSES = ['completed', 'skipped']

interface Needs extends PanelContext {
  autosave: Autosave
}

export type Receipts = ReturnType<typeof useReceipts>

/** What was sent and how it ended, kept over a restart. A receipt is only ever asked about, never sent again. */
export function useReceipts({ next, actions, autosave }: Needs) {
  const unfinished = computed(() => next.operationReceipts.filter(({ status }) => !FINISHED_STATUSES.includes(status)))

  function record({ request_id, path, target_path, action }: WorkspaceOperationRequest, status: string) {
    next.rememberFileOperation({ requestId: request_id, path, targetPath: target_path, action, status })
  }

  function moveTab({ path = '' }: WorkspaceTab, from: string, to: string): void {
    const newPath = movedPath(path, from, to)
    if (newPath === null) return
    if (fileTabsUnder(next.tabs, newPath).some(tab => tab.dirty)) {
      throw new Error('目标位置存在未保存文件，请先保存或关闭目标标签再查询。')
    }
    // Moves from the tab's own path rather than from the operation's, so a neighbouring tab whose
    // file still stands stays where it is.
    next.relocateFileTabs(path, newPath)
  }

  async function closeTab({ id, title, dirty }: WorkspaceTab, isWanted: IsWanted): Promise<void> {
    const content = `“${title}”已被删除，关闭它将丢弃尚未保存的内容，是否继续？`
    // A tab without unsaved edits closes without a question. A refusal leaves the tab open, and
    // settleTabs goes on to the next.
    const mayClose = !dirty || (await confirmDialog({ title: '放弃未保存修改', content, danger: true }))
    if (mayClose && isWanted()) next.closeTab(id)
  }

  /** The reply to a move or a deletion was lost, and the tabs stayed behind with what was typed in them since. */
  async function settleTabs({ action, path, targetPath }: Operation, isWanted: IsWanted): Promise<void> {
    if (action !== 'delete' && action !== 'relocate') return
    for (const tab of fileTabsUnder(next.tabs, path)) {
      // Asked file by file, since in one moved directory some old paths may be occupied again
      // while others are gone.
      const [revision] = await GatewayApi.workspace.fileRevisions([tab.path ?? ''])
      await autosave.waitFor(tab.id)
      if (!isWanted()) return
      // What stands at the old path by now is another file.
      if (revision?.status === 'file') continue
      if (action === 'delete') await closeTab(tab, isWanted)
      else if (targetPath) moveTab(tab, path, targetPath)
    }
  }

  function query(requestId: string): Promise<void> {
    return actions.runBusy(async isWanted => {
      const receipt = next.operationReceipts.find(candidate => candidate.requestId === requestId)
      if (!receipt) return
      const { status, message } = await GatewayApi.workspace.operationStatus(requestId)
      // A throw from settleTabs, as with unsaved edits at the target, skips the update below, so
      // the receipt keeps its old status and can be queried again.
      if (isWanted() && status === 'completed') await autosave.holdDuring(() => settleTabs(receipt, isWanted))
      if (!isWanted()) return
      next.rememberFileOperation({ ...receipt, status })
      actions.notice = message || `服务端状态：${status}；仅查询，未自动重发操作`
    })
  }

  return reactive({ unfinished, record, settleTabs, query, clear: () => next.forgetFileOperations() })
}
