import type { UploadCreation } from '../records/uploads'
import type { AssetSearchResult, SkillSearchResult, WorkspaceSearchResult } from '../records/search'
import { apiDelete, apiGet, apiSend, at } from './calls'

export const workspace = {
  treeRevisions: (paths: string[]) => apiSend('workspace/tree/revisions', { paths }),
  fileRevisions: (paths: string[]) => apiSend('workspace/files/revisions', { paths }),
  tree: (path = '', offset = 0, limit = 100) => apiGet('workspace/tree', { path, offset, limit }),
  search: (q: string) => apiGet<WorkspaceSearchResult>('workspace/search', { q, limit: 20 }),
  searchSkills: (q = '') => apiGet<SkillSearchResult>('workspace/skills/search', { q, limit: 20 }),
  searchAssets: (q: string) => apiGet<AssetSearchResult>('asset-references/search', { q, limit: 20 }),

  read: (path: string) => apiGet('workspace/files/content', { path }),
  save: (body: object) => apiSend('workspace/files/content', body, 'PUT'),
  operation: (body: object) => apiSend('workspace/operations', body),
  operationStatus: (id: string) => apiGet(at`workspace/operations/${id}`),
  preview: (path: string, offset = 0, limit = 100, sheet?: string) =>
    apiGet('workspace/files/preview', { path, offset, limit, sheet }),
  sheetPreview: (body: object) => apiSend('workspace/files/preview/sheet', body),
  resources: () => apiGet('workspace/resources'),

  uploadLimits: () => apiGet('workspace/uploads/limits'),
  createUpload: (body: UploadCreation) => apiSend('workspace/uploads', body),
  uploadStatus: (id: string) => apiGet(at`workspace/uploads/${id}`),
  cancelUpload: (id: string) => apiDelete(at`workspace/uploads/${id}`),
  downloadTicket: (paths: string[]) => apiSend('mobile/download-ticket', { paths }),
}
