import { GatewayApi } from '@/services/api/gatewayApi'
import type { WorkspaceEntry, WorkspaceTreePage } from '@/services/api/records/workspaceFiles'
import { uniqueBy } from '@/utils/lists'
import { clamp } from '@/utils/values'

export const PAGE_SIZE = 100
const LARGEST_PAGE_SIZE = 500

/** As much of a directory as has been read. */
export interface DirectoryState {
  entries: readonly WorkspaceEntry[]
  /** The offset of the next page; null when there is none. */
  next: number | null
  loading: boolean
  loaded: boolean
  /** As of the first page, so that a change between two pages is noticed. */
  revision?: string
}

export const UNREAD_DIRECTORY: DirectoryState = { entries: [], next: null, loading: false, loaded: false }

const offsetAfter = (page: WorkspaceTreePage, offset: number) => page.next_offset ?? offset + page.entries.length

/** A page at offset 0 replaces what is held. A later one follows it, and a path keeps its first place. */
export function withPage(held: DirectoryState, page: WorkspaceTreePage, offset: number): DirectoryState {
  const all = offset === 0 ? page.entries : [...held.entries, ...page.entries]
  return {
    entries: uniqueBy(all, entry => entry.path),
    next: page.has_more ? offsetAfter(page, offset) : null,
    loading: false,
    loaded: true,
    revision: offset === 0 ? page.revision : held.revision,
  }
}

/** Enough to keep what the user has paged through. */
export const reloadSizeOf = (held: DirectoryState) => clamp(held.entries.length, PAGE_SIZE, LARGEST_PAGE_SIZE)

/** Every path in the directory; null when they are no longer wanted. */
export async function listAllPaths(directory: string, isWanted: () => boolean): Promise<Set<string> | null> {
  const paths = new Set<string>()
  for (let offset = 0; ;) {
    const page = await GatewayApi.workspace.tree(directory, offset, LARGEST_PAGE_SIZE)
    if (!isWanted()) return null
    page.entries.forEach(entry => paths.add(entry.path))
    if (!page.has_more) return paths
    if (offsetAfter(page, offset) <= offset) throw new Error('目录分页未前进，请刷新后重试')
    offset = offsetAfter(page, offset)
  }
}
