/*
 * Maps the app's work on workspace files to gateway calls: browsing, searching, reading, saving,
 * previews, uploads and downloads. File replies are checked by the workspace readers and upload
 * replies by the transfer readers, so a malformed one rejects the promise. Calls that follow one
 * another share a reader, and the caller carries the id or etag from one to the next.
 */
import type { UploadCreation } from '../records/uploads'
import type { AssetSearchResult, SkillSearchResult } from '../records/search'
import type { SheetPreviewRequest, WorkspaceOperationRequest, WorkspaceSaveRequest } from '../records/workspaceFiles'
import { apiDelete, apiGet, apiSend, at } from './calls'
import { readDownloadTicket, readOfferedLimits, readReceipt } from './transferReplies'
import {
  readFileContent,
  readFilePreview,
  readOperationResult,
  readRevisions,
  readSavedVersion,
  readSearchResult,
  readTreePage,
} from './workspaceReplies'

export const workspace = {
  treeRevisions: (paths: string[]) => apiSend('workspace/tree/revisions', { paths }).then(readRevisions),
  fileRevisions: (paths: string[]) => apiSend('workspace/files/revisions', { paths }).then(readRevisions),
  tree: (path = '', offset = 0, limit = 100) => apiGet('workspace/tree', { path, offset, limit }).then(readTreePage),
  search: (q: string) => apiGet('workspace/search', { q, limit: 20 }).then(readSearchResult),
  // The type argument here and in `searchAssets` is only a compile-time claim; no reader checks
  // these replies at run time.
  searchSkills: (q = '') => apiGet<SkillSearchResult>('workspace/skills/search', { q, limit: 20 }),
  searchAssets: (q: string) => apiGet<AssetSearchResult>('asset-references/search', { q, limit: 20 }),

  read: (path: string) => apiGet('workspace/files/content', { path }).then(readFileContent),
  save: (body: WorkspaceSaveRequest) => apiSend('workspace/files/content', body, 'PUT').then(readSavedVersion),
  operation: (body: WorkspaceOperationRequest) => apiSend('workspace/operations', body).then(readOperationResult),
  // Read like the reply to `operation`, so a caller can treat a later status just as the first
  // answer.
  operationStatus: (id: string) => apiGet(at`workspace/operations/${id}`).then(readOperationResult),
  preview: (path: string, offset = 0, limit = 100, sheet?: number) =>
    apiGet('workspace/files/preview', { path, offset, limit, sheet }).then(readFilePreview),
  sheetPreview: (body: SheetPreviewRequest) => apiSend('workspace/files/preview/sheet', body).then(readFilePreview),
  resources: () => apiGet('workspace/resources'),

  uploadLimits: () => apiGet('workspace/uploads/limits').then(readOfferedLimits),
  createUpload: (body: UploadCreation) => apiSend('workspace/uploads', body).then(readReceipt),
  uploadStatus: (id: string) => apiGet(at`workspace/uploads/${id}`).then(readReceipt),
  // Also yields a receipt, so a reply object without an id throws `ForeignReceiptError` here too.
  cancelUpload: (id: string) => apiDelete(at`workspace/uploads/${id}`).then(readReceipt),
  downloadTicket: (paths: string[]) => apiSend('mobile/download-ticket', { paths }).then(readDownloadTicket),
}
