import type { WorkspaceEntry } from '@/services/api/records/workspaceFiles'
import type { DirectoryState } from './listings'

type TreeRow =
  | { kind: 'entry'; depth: number; entry: WorkspaceEntry; isExpanded: boolean }
  /** What follows the entries of the directory at `path`. */
  | { kind: 'loading' | 'empty'; depth: number; path: string }
  | { kind: 'more'; depth: number; path: string; isLoading: boolean }

function closingRow(path: string, state: DirectoryState, depth: number): TreeRow | null {
  if (state.next !== null) return { kind: 'more', depth, path, isLoading: state.loading }
  if (state.entries.length > 0) return null
  if (state.loading) return { kind: 'loading', depth, path }
  return state.loaded ? { kind: 'empty', depth, path } : null
}

/** The tree as a list: each expanded directory is followed at once by what it holds. */
export function flattenTree(
  topEntries: readonly WorkspaceEntry[],
  expanded: ReadonlySet<string>,
  states: ReadonlyMap<string, DirectoryState>,
): TreeRow[] {
  const rows: TreeRow[] = []

  function add(entries: readonly WorkspaceEntry[], depth: number, parentLength: number) {
    for (const entry of entries) {
      // The length keeps a listing that names its own directory from going on for ever.
      const isExpanded = entry.type === 'directory' && expanded.has(entry.path) && entry.path.length > parentLength
      rows.push({ kind: 'entry', depth, entry, isExpanded })
      const state = isExpanded && states.get(entry.path)
      if (!state) continue
      add(state.entries, depth + 1, entry.path.length)
      const closing = closingRow(entry.path, state, depth + 1)
      if (closing) rows.push(closing)
    }
  }

  add(topEntries, 0, 0)
  return rows
}

/** With the depth, as a search can show one path both as a result and inside another result. */
export function rowKey(row: TreeRow): string {
  return `${row.kind}:${row.depth}:${row.kind === 'entry' ? row.entry.path : row.path}`
}
