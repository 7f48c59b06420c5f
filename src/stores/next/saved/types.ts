import type { ComposerReferences, PendingSubmission } from '../types'
import type { FileOperationReceipt, WorkbenchState, WorkspaceTab } from '../workbench/types'

/** What one user finds again after a restart. Conversations are keyed by session id, or "new". */
export interface WorkspaceRecord {
  version: 1
  userId: string
  apiBaseUrl: string
  /** The session to reopen. */
  sessionId: string | null
  drafts: Record<string, string>
  tabs: WorkspaceTab[]
  currentTabId: string | null
  suppressedTabs: string[]
  operationReceipts: FileOperationReceipt[]
  workbenches: Record<string, WorkbenchState>
  pendingSubmissions: Record<string, PendingSubmission>
  referenceDrafts: Record<string, ComposerReferences>
}
