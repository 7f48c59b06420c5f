import type { ResearchAssetKind } from '@/services/api/records/research'
import type { UnknownRecord } from '@/utils/values'

/** "research" is never produced; it is accepted from stored records. */
type WorkspaceTabKind = 'file' | ResearchAssetKind | 'research'

export type CodeType = 'python' | 'formula'

/** The settings of a factor or strategy, as the user edits them. */
export interface ResearchSettings {
  title: string
  description: string
  /** Replaced, never edited in place. */
  parameters: UnknownRecord
  bindingVersionId: string
  /** Only narrows the choice of versions; what is saved is the version. */
  bindingFactorId: string
}

/** What a tool read during a run, shown read-only. */
export interface ToolReadPreview {
  path: string
  status: string
  content?: string
  error?: string
  truncated?: boolean
}

/**
 * One document of the workbench. The id tells what it shows:
 * "file:<path>", "factor:<id>", "strategy:<id>", a frozen run "factor_analysis:<run id>" or
 * "strategy_backtest:<run id>", or a tool's preview "file:tool:<preview id>".
 */
export interface WorkspaceTab {
  id: string
  kind: WorkspaceTabKind
  title: string
  path?: string
  /** The factor or strategy of a research tab. */
  resourceId?: string
  /** The whole text of the document as the editor holds it. */
  draft?: string
  /** `draft` has edits that are not saved yet. */
  dirty?: boolean
  /** Version of the file that `draft` is based on. */
  etag?: string
  /** Revision of the factor or strategy that `draft` is based on. */
  sourceRevision?: number
  /** Those settings of the factor or strategy that were changed and are not saved yet. */
  settingsDraft?: Partial<ResearchSettings>
  /** Revision of the settings that `settingsDraft` is based on. */
  configRevision?: number
  codeType?: CodeType
  draftId?: string
  /** The run and the session that produced the tab. */
  sourceRunId?: string
  sourceSessionId?: string
  /** The tab shows a factor or strategy that was not saved yet. */
  isDraft?: boolean
  readOnly?: boolean
  /** The one run that a frozen view shows. */
  frozenRunId?: string
  /** What the research view should bring up when it shows the tab. */
  requestedRunId?: string
  requestedVersionId?: string
  requestedTuningId?: string
  /** The session in which the user chose the result that the tab shows. What that session lists leaves it alone. */
  chosenInSessionId?: string
  /** The tab came from storage or from a link: the view checks its resource before use. */
  needsValidation?: boolean
  /** A tab that holds one is never stored. */
  toolPreview?: ToolReadPreview
}

/** The workbench of one session. */
export interface WorkbenchState {
  /** Absent while nobody has decided. */
  open?: boolean
  /** In order of first opening. */
  tabIds: string[]
  currentTabId: string | null
}

type FileOperationAction = 'create_file' | 'create_directory' | 'copy' | 'relocate' | 'delete'

/** Proof of a file operation, kept so that its outcome can be asked for after a lost reply or a restart. */
export interface FileOperationReceipt {
  requestId: string
  path: string
  /** Where a renamed or moved file went. */
  targetPath?: string
  action: FileOperationAction
  /** "pending", "completed", "failed", "unknown", or the gateway's own word. */
  status: string
}
