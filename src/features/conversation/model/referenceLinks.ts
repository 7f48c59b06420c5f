/**
 * A message points at workspace entries and research assets twice: as markdown links of one canonical form in its
 * text, and as lists beside the text that the gateway resolves. These functions keep the two in step.
 */
import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'
import { filledText, isRecord, ownValue } from '@/utils/values'
import { formatReferenceLink, parseCanonicalReferenceLinks } from './links/canonical'
import { findReferenceLinks } from './links/find'
import { isWorkspaceReference, referenceKey, withoutRepeats, type Reference } from './links/reference'
import { AssetKindLabels } from './links/resourceUri'

export { formatReferenceLink, parseCanonicalReferenceLinks, type CanonicalLink } from './links/canonical'
export { codeRanges, type TextRange } from './links/codeRanges'
export { extractResourceUris, findReferenceLinks, type ReferenceLink } from './links/find'
export { isWorkspaceReference, referenceKey, type Reference } from './links/reference'
export { AssetKindLabels, ResourceUriKinds, parseResourceUri } from './links/resourceUri'
export { encodeReferenceSegment, isAssetId, isReferenceLabel, isReferencePath } from './links/validity'

export interface ReferenceLists {
  workspaceReferences: WorkspaceReference[]
  assetReferences: AssetReference[]
}

const EndsWithFenceLine = /(?:^|\n)[ \t]{0,3}(?:`{3,}|~{3,})[ \t]*$/

function isAssetReference(reference: Reference): reference is AssetReference {
  return !isWorkspaceReference(reference)
}

/** The references of a text's canonical links, also those inside code, each once. */
export function extractReferences(text: string): ReferenceLists {
  const references = withoutRepeats(parseCanonicalReferenceLinks(text).map(link => link.reference))
  return {
    workspaceReferences: references.filter(isWorkspaceReference),
    assetReferences: references.filter(isAssetReference),
  }
}

function reconcile<Kind extends Reference>(given: readonly Kind[], linkedBefore: Kind[], linkedNow: Kind[]): Kind[] {
  const unlinkedKeys = new Set(linkedBefore.map(referenceKey))
  for (const reference of linkedNow) unlinkedKeys.delete(referenceKey(reference))

  const kept = given.filter(reference => !unlinkedKeys.has(referenceKey(reference)))
  const byKey = new Map([...kept, ...linkedNow].map(reference => [referenceKey(reference), reference]))
  return [...byKey.values()]
}

/** The lists after an edit. A reference goes with its link; one that was attached without a link stays. */
export function reconcileReferences(
  oldText: string,
  newText: string,
  workspaceReferences: readonly WorkspaceReference[],
  assetReferences: readonly AssetReference[],
): ReferenceLists {
  const before = extractReferences(oldText)
  const now = extractReferences(newText)
  return {
    workspaceReferences: reconcile(workspaceReferences, before.workspaceReferences, now.workspaceReferences),
    assetReferences: reconcile(assetReferences, before.assetReferences, now.assetReferences),
  }
}

/** The lists come with stored messages, unchecked: a reference that cannot be linked gives the empty text. */
function linkTo(reference: Reference): string {
  if (isWorkspaceReference(reference)) {
    const { kind, path, name } = reference
    if ((kind !== 'file' && kind !== 'directory') || typeof path !== 'string') return ''
    return formatReferenceLink(reference, filledText(name) ?? path.slice(path.lastIndexOf('/') + 1))
  }

  const kindLabel = ownValue(AssetKindLabels, reference.kind)
  if (!kindLabel || typeof reference.id !== 'string') return ''
  return formatReferenceLink(reference, filledText(reference.title) ?? `${kindLabel} · ${reference.id.slice(0, 8)}`)
}

function separatorAfter(text: string): string {
  // On the line of a closing fence a link would keep the code block open.
  if (EndsWithFenceLine.test(text)) return '\n'
  return /\S$/.test(text) ? ' ' : ''
}

/** The text with a link added for every reference that it does not link yet. */
export function appendReferenceLinks(
  text: string,
  workspaceReferences?: readonly WorkspaceReference[] | null,
  assetReferences?: readonly AssetReference[] | null,
): string {
  const references = [...(workspaceReferences ?? []), ...(assetReferences ?? [])]
  if (references.length === 0) return text

  const linkedKeys = new Set(findReferenceLinks(text).map(link => referenceKey(link.reference)))
  const links: string[] = []
  for (const reference of references) {
    if (!isRecord(reference) || linkedKeys.has(referenceKey(reference))) continue
    const link = linkTo(reference)
    if (!link) continue
    links.push(link)
    linkedKeys.add(referenceKey(reference))
  }
  return links.length === 0 ? text : text + separatorAfter(text) + links.join(' ')
}
