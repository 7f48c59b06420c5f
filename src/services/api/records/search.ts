/** What the searches behind "@" and "/" find. */
import type { AssetKind } from './references'

export interface WorkspaceSearchResult {
  entries: { path: string; name: string; type: 'file' | 'directory' | 'unsupported' }[]
  truncated: boolean
}

export interface SkillSearchResult {
  items: { source: 'official_skill' | 'personal_skill'; path: string; name: string; description: string }[]
  truncated: boolean
}

export interface AssetSearchResult {
  items: { kind: AssetKind; id: string; title: string; market?: string; status?: string }[]
}
