/** The files of a user's workspace. Paths are relative and joined by "/"; the root is the empty text. */

export interface WorkspaceEntry {
  path: string
  name: string
  /** An "unsupported" entry is listed but cannot be opened. */
  type: 'directory' | 'file' | 'unsupported'
  /** In bytes. */
  size?: number
  read_only?: boolean
  /** The target of a copy that has not finished. */
  incomplete?: boolean
  operation_pending?: boolean
  operation_status?: string
  /** What an unfinished copy was started with. */
  operation_request_id?: string
  source_path?: string
  target_path?: string
}

export interface WorkspaceTreePage {
  entries: WorkspaceEntry[]
  has_more: boolean
  next_offset?: number
  revision?: string
  warnings: string[]
}

/** A revision only tells that something changed. It has nothing to do with an etag. */
export interface PathRevision {
  path: string
  status: string
  revision?: string
}

export interface WorkspaceFileContent {
  path: string
  content: string
  etag: string
  read_only: boolean
}

export interface WorkspaceSaveRequest {
  path: string
  content: string
  base_etag: string
  request_id: string
}

export interface WorkspaceOperationRequest {
  action: 'create_file' | 'create_directory' | 'copy' | 'relocate' | 'delete'
  /** The new path, the source, or what is deleted. */
  path: string
  target_path?: string
  request_id: string
  content?: string
  confirmation_token?: string
}

export interface WorkspaceOperationResult {
  /** Anything but "completed" leaves the operation unfinished. */
  status: string
  message: string
  code?: string
  confirmation_token?: string
  entry_count?: number
}

export interface PreviewBlock {
  type: string
  text: string
  /** Set for a heading. */
  level?: number
  list: boolean
  rows: unknown[]
  data_url?: string
}

export interface FilePreview {
  /** "table", "document", "pdf", "unsupported", or a kind that only carries a picture or blocks. */
  type?: string
  format?: string
  offset?: number
  limit?: number
  sheet_index?: number
  sheets: { index: number; name: string }[]
  columns: string[]
  rows?: unknown[][]
  row_numbers?: unknown[]
  total_rows?: number
  truncated: boolean
  total_units?: number
  unit?: string
  blocks: PreviewBlock[]
  data_url?: string
  revision?: string
  warnings: string[]
}

export interface SheetFilter {
  column: number
  operator: 'contains' | 'equals' | 'startsWith' | 'blank' | 'notBlank'
  value: string
}

export interface SheetPreviewRequest {
  path: string
  sheet: number
  offset: number
  limit: number
  header_row: boolean
  revision?: string
  sort?: { column: number; direction: 'asc' | 'desc' }
  filters: SheetFilter[]
}
