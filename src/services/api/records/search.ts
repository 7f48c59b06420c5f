/** What the searches behind "@" and "/" find. */
import type { AssetKind } from './references'
import type { WorkspaceEntry } from './workspaceFiles'

export interface WorkspaceSearchResult {
  entries: WorkspaceEntry[]
  truncated: boolean
}

export interface SkillSearchResult {
  items: { source: 'official_skill' | 'personal_skill'; path: string; name: string; description: string }[]
  truncated: boolean
}

/**
 * Unlike the two results above, this one carries no truncated flag, so its type cannot tell a
 * caller that the list was cut short.
 */
export interface AssetSearchResult {
  items: { kind: AssetKind; id: string; title: string; market?: string; status?: string }[]
}
