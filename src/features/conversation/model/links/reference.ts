import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'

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
  const byKey = new Map<string, Kind>()
  for (const reference of references) {
    const key = referenceKey(reference)
    if (!byKey.has(key)) byKey.set(key, reference)
  }
  return [...byKey.values()]
}
