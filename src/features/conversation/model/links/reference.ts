import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'
import { firstOfEach } from '@/utils/lists'

export type Reference = WorkspaceReference | AssetReference

export function isWorkspaceReference(reference: Reference): reference is WorkspaceReference {
  return 'path' in reference
}

/** Equal for references to the same thing, whatever their labels. */
export function referenceKey(reference: Reference): string {
  return isWorkspaceReference(reference) ? `workspace:${reference.path}` : `asset:${reference.kind}:${reference.id}`
}

export function labelOf(reference: Reference): string {
  return isWorkspaceReference(reference) ? reference.name || reference.path : reference.title || reference.kind
}

/** Keeps the first reference to each thing. */
export function withoutRepeats<Kind extends Reference>(references: readonly Kind[]): Kind[] {
  return firstOfEach(references, referenceKey)
}
