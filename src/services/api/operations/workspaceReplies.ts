/** Checks the replies about workspace files once, so that no screen has to. */
import { asCount, filledText, isRecord, listOrEmpty, recordsIn, textOf, type UnknownRecord } from '@/utils/values'
import { malformed, recordOf } from '../listReply'
import type { WorkspaceSearchResult } from '../records/search'
import type {
  FilePreview,
  PathRevision,
  PreviewBlock,
  WorkspaceEntry,
  WorkspaceFileContent,
  WorkspaceOperationResult,
  WorkspaceTreePage,
} from '../records/workspaceFiles'
import { figure } from '../shape'

/**
 * An item without usable text becomes an empty array, which `flatMap` drops, so the result may be
 * shorter than the input.
 */
const textsOf = (value: unknown) => listOrEmpty(value).flatMap(item => filledText(item) ?? [])

/**
 * Only `undefined` counts as missing. An empty string, zero or null passes, so the helper that
 * reads the value decides what is refused.
 */
function required<Value>(value: Value | undefined): Value {
  if (value === undefined) throw malformed()
  return value
}

/**
 * A list that is not an array fails the whole reply, while a single item that is not a record is
 * just left out.
 */
function requiredRecords(list: unknown): UnknownRecord[] {
  if (!Array.isArray(list)) throw malformed()
  return list.filter(isRecord)
}

function readEntries(list: unknown): WorkspaceEntry[] {
  return requiredRecords(list).flatMap((entry): WorkspaceEntry[] => {
    const path = filledText(entry.path)
    // An entry without a path is dropped. A missing name is taken from the path: "a/b.csv" gives
    // "b.csv", and "b.csv" stays whole, because `lastIndexOf` gives -1 and the slice starts at 0.
    if (!path) return []
    return [
      {
        path,
        name: filledText(entry.name) ?? path.slice(path.lastIndexOf('/') + 1),
        type: entry.type === 'directory' || entry.type === 'file' ? entry.type : 'unsupported',
        size: asCount(entry.size),
        read_only: Boolean(entry.read_only),
        incomplete: Boolean(entry.incomplete),
        operation_pending: Boolean(entry.operation_pending),
        operation_status: filledText(entry.operation_status),
        operation_request_id: filledText(entry.operation_request_id),
        source_path: filledText(entry.source_path),
        target_path: filledText(entry.target_path),
      },
    ]
  })
}

export function readTreePage(reply: unknown): WorkspaceTreePage {
  const page = recordOf(reply)
  // Only a literal `true` counts as more pages; 1 or "true" gives false. `next_offset` is read
  // independently, so it can be undefined even when `has_more` is true.
  return {
    entries: readEntries(page.entries),
    has_more: page.has_more === true,
    next_offset: asCount(page.next_offset),
    revision: textOf(page.revision),
    warnings: textsOf(page.warnings),
  }
}

export function readSearchResult(reply: unknown): WorkspaceSearchResult {
  const { entries, truncated } = recordOf(reply)
  return { entries: readEntries(entries), truncated: truncated === true }
}

/**
 * Rows without a text path and status are dropped, so match the result to the requested paths by
 * `path`, never by position.
 */
export function readRevisions(reply: unknown): PathRevision[] {
  return requiredRecords(recordOf(reply).revisions).flatMap(({ path, status, revision }) =>
    typeof path === 'string' && typeof status === 'string' ? [{ path, status, revision: textOf(revision) }] : [],
  )
}

/** A missing text must never read as an empty file: the next save would empty the real one. */
export function readFileContent(reply: unknown): WorkspaceFileContent {
  const file = recordOf(reply)
  // Path, content and etag must all be there or the read fails; `read_only` merely falls back to
  // false.
  return {
    path: required(textOf(file.path)),
    content: required(textOf(file.content)),
    etag: required(filledText(file.etag)),
    read_only: Boolean(file.read_only),
  }
}

export function readSavedVersion(reply: unknown): { etag: string } {
  // A save reply without an etag throws although the request itself was answered, so that
  // rejection does not prove that nothing was written.
  return { etag: required(filledText(recordOf(reply).etag)) }
}

export function readOperationResult(reply: unknown): WorkspaceOperationResult {
  const result = recordOf(reply)
  // An empty record stands in for a missing `detail`, so that the lookups below need no test of
  // their own.
  const detail = isRecord(result.detail) ? result.detail : {}
  // The top level wins over `detail`, and `error` is the last source of a message: `{ status:
  // 'failed', detail: { message: 'busy' }, error: 'x' }` gives "busy". Without a status the reply
  // is refused.
  return {
    status: required(filledText(result.status)),
    message: textOf(result.message) ?? textOf(detail.message) ?? textOf(result.error) ?? '',
    code: textOf(result.code) ?? textOf(detail.code),
    confirmation_token: filledText(result.confirmation_token),
    entry_count: asCount(result.entry_count),
  }
}

/**
 * Fills type, text and rows with empty values, so a sparse block does not fail the whole preview.
 */
function blockOf(block: UnknownRecord): PreviewBlock {
  return {
    type: textOf(block.type) ?? '',
    text: textOf(block.text) ?? '',
    level: asCount(block.level),
    list: Boolean(block.list),
    rows: listOrEmpty(block.rows),
    data_url: textOf(block.data_url),
  }
}

export function readFilePreview(reply: unknown): FilePreview {
  // The test is for truthiness, so `rows: []` passes as an empty table, while a reply whose only
  // member is `type: ''` is refused.
  const preview = recordOf(reply)
  // Each field may be missing, but with none of these the pane would be blank.
  if (!['type', 'rows', 'blocks', 'data_url', 'warnings'].some(name => preview[name])) throw malformed()
  // Missing `rows` stay undefined, which keeps "no table" apart from an empty one; sheets, columns
  // and blocks become empty lists instead. A row that is not a list becomes an empty row, so later
  // rows keep their places beside `row_numbers`. A sheet without an index takes its place in the
  // list, so the second gets 1.
  return {
    type: textOf(preview.type),
    format: textOf(preview.format),
    offset: asCount(preview.offset),
    limit: asCount(preview.limit),
    sheet_index: asCount(preview.sheet_index),
    sheets: recordsIn(preview.sheets).map((sheet, place) => ({
      index: asCount(sheet.index) ?? place,
      name: String(figure(sheet.name) ?? ''),
    })),
    columns: listOrEmpty(preview.columns).map(name => String(figure(name) ?? '')),
    rows: Array.isArray(preview.rows) ? preview.rows.map(listOrEmpty) : undefined,
    row_numbers: Array.isArray(preview.row_numbers) ? preview.row_numbers : undefined,
    total_rows: asCount(preview.total_rows),
    truncated: preview.truncated === true,
    total_units: asCount(preview.total_units),
    unit: textOf(preview.unit),
    blocks: recordsIn(preview.blocks).map(blockOf),
    data_url: textOf(preview.data_url),
    revision: filledText(preview.revision),
    warnings: textsOf(preview.warnings),
  }
}
