import { computed, reactive } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { WorkspaceOperationRequest } from '@/services/api/records/workspaceFiles'
import type { PanelContext } from '../panel/context'

const FINISHED_STATUSES = ['completed', 'skipped']

export type Receipts = ReturnType<typeof useReceipts>

/** What was sent and how it ended, kept over a restart. A receipt is only ever asked about, never sent again. */
export function useReceipts({ next, actions }: PanelContext) {
  const unfinished = computed(() => next.operationReceipts.filter(({ status }) => !FINISHED_STATUSES.includes(status)))

  function record({ request_id, path, action }: WorkspaceOperationRequest, status: string) {
    next.rememberFileOperation({ requestId: request_id, path, action, status })
  }

  function query(requestId: string): Promise<void> {
    return actions.runBusy(async isWanted => {
      const receipt = next.operationReceipts.find(candidate => candidate.requestId === requestId)
      if (!receipt) return
      const { status, message } = await GatewayApi.workspace.operationStatus(requestId)
      if (!isWanted()) return
      next.rememberFileOperation({ ...receipt, status })
      actions.notice = message || `服务端状态：${status}；仅查询，未自动重发操作`
    })
  }

  return reactive({ unfinished, record, query, clear: () => next.forgetFileOperations() })
}
