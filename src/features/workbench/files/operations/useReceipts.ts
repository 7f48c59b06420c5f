import { computed, reactive } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { WorkspaceOperationRequest } from '@/services/api/records/workspaceFiles'
import { movedPath } from '@/stores/next/workbench/paths'
import type { IsWanted } from '@/stores/requestGuard'
import type { Autosave } from '../editor/useAutosave'
import type { PanelContext } from '../panel/context'
import { fileTabsUnder } from '../pathRules'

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

  /** The reply to a move was lost, and the tabs stayed behind with what is unsaved in them. */
  async function moveTabs(from: string, to: string, isWanted: IsWanted): Promise<void> {
    for (const { id, path = '' } of fileTabsUnder(next.tabs, from)) {
      const [revision] = await GatewayApi.workspace.fileRevisions([path])
      await autosave.waitFor(id)
      const newPath = movedPath(path, from, to)
      // What stands at the old path by now is another file.
      if (!isWanted() || newPath === null || revision?.status === 'file') continue
      if (fileTabsUnder(next.tabs, newPath).some(tab => tab.dirty)) {
        throw new Error('目标位置存在未保存文件，请先保存或关闭目标标签再查询。')
      }
      next.relocateFileTabs(path, newPath)
    }
  }

  function query(requestId: string): Promise<void> {
    return actions.runBusy(async isWanted => {
      const receipt = next.operationReceipts.find(candidate => candidate.requestId === requestId)
      if (!receipt) return
      const { status, message } = await GatewayApi.workspace.operationStatus(requestId)
      const { action, path, targetPath } = receipt
      if (isWanted() && status === 'completed' && action === 'relocate' && targetPath) {
        await autosave.holdDuring(() => moveTabs(path, targetPath, isWanted))
      }
      if (!isWanted()) return
      next.rememberFileOperation({ ...receipt, status })
      actions.notice = message || `服务端状态：${status}；仅查询，未自动重发操作`
    })
  }

  return reactive({ unfinished, record, query, clear: () => next.forgetFileOperations() })
}
