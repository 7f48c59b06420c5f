/** The panel lists whatever the gateway returns. These rules decide what may be done with it. */
import type { WorkspaceEntry } from '@/services/api/records/workspaceFiles'
import type { WorkspaceTab } from '@/stores/next/workbench/types'

export const ROOT = ''

const HIDDEN_ROOTS = ['.state', '.local', '.mirt', '.git']
const FIXED_DIRECTORIES = ['Skills', 'Skills/CustomSkills', 'artifacts', 'uploads']
/**
 * Matched as whole paths: 'knowledge' itself is held back, 'knowledge/a.md' is not.
 */
const UNDELETABLE_PATHS = ['AGENTS.md', 'knowledge']

/**
 * The clamp guards slice against -1: 'notes.md' has no slash and would otherwise come back as
 * 'notes.m'.
 */
export const parentOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')))
export const joinPath = (directory: string, name: string) => (directory === ROOT ? name : `${directory}/${name}`)

/**
 * The added slash keeps siblings apart: 'uploads/a' is under 'uploads', 'uploads2' is not.
 */
export function isAtOrUnder(path: string | undefined, top: string): boolean {
  return path !== undefined && (path === top || path.startsWith(`${top}/`))
}

export const fileTabsUnder = (tabs: readonly WorkspaceTab[], top: string) =>
  tabs.filter(tab => tab.kind === 'file' && isAtOrUnder(tab.path, top))

export const isOfficialSkillPath = (path: string | undefined) => isAtOrUnder(path, 'Skills/MirtSkills')

const isHiddenRoot = (path: string) => HIDDEN_ROOTS.some(root => isAtOrUnder(path, root))
/**
 * Hidden roots and official skills are covered with their contents, fixed directories only by
 * exact path, so 'uploads/a.txt' is not protected.
 */
const isProtectedPath = (path: string) =>
  isHiddenRoot(path) || FIXED_DIRECTORIES.includes(path) || isOfficialSkillPath(path)

export function isWritableLocation(path: string): boolean {
  if (isHiddenRoot(path) || path.startsWith('技能库')) return false
  // 'Skills' itself is refused; 'Skills/CustomSkills' and the paths below it are allowed.
  return !path.startsWith('Skills') || isAtOrUnder(path, 'Skills/CustomSkills')
}

export function isEntryBusy(entry: WorkspaceEntry): boolean {
  return Boolean(entry.incomplete || entry.operation_pending) || entry.operation_status === 'pending'
}

export function canMoveEntry(entry: WorkspaceEntry): boolean {
  return !entry.read_only && !isEntryBusy(entry) && !isProtectedPath(entry.path)
}

export function canDeleteEntry(entry: WorkspaceEntry): boolean {
  if (entry.read_only || isProtectedPath(entry.path) || UNDELETABLE_PATHS.includes(entry.path)) return false
  // An incomplete copy that is pending or in conflict can be deleted although isEntryBusy holds
  // for it; an incomplete one with no operation status stays refused.
  const isAbandonedCopy = entry.incomplete && ['pending', 'conflict'].includes(entry.operation_status ?? '')
  return Boolean(isAbandonedCopy) || !isEntryBusy(entry)
}
