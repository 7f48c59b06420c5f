/** The one link the app writes for a reference: [label](./encoded/path "mirt-ref:file"). */
import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'
import { ownValue } from '@/utils/values'
import type { TextRange } from './codeRanges'
import { escapeLabel, readLabel } from './markdownLink'
import { isWorkspaceReference, labelOf, type Reference } from './reference'
import { ResourceUriKinds } from './resourceUri'
import { decodePath, encodePath, isAssetId, isReferenceLabel, isReferencePath } from './validity'

export interface CanonicalLink extends TextRange {
  reference: Reference
  skill: boolean
}

export const TitlePrefix = 'mirt-ref:'

/** Also matches escapes, to step over them: a search from each of many escaped brackets would take quadratic time. */
const CanonicalShape =
  /\\[\\[]|\[((?:[^\\[\]]|\\[\s\S])*)\]\(((?:\.\/|mirt:\/\/[a-z-]+\/)[^\s()<>]+) "mirt-ref:(file|directory|skill|asset)"\)/g
const AssetTarget = /^mirt:\/\/([a-z-]+)\/([^/?#]+)$/
const SkillPath = /^Skills\/(?:MirtSkills|CustomSkills)\/.+\/SKILL\.md$/

/** Only what is encoded exactly as we would encode it, so that every reference has a single link. */
function decodeCanonical(encoded: string): string | undefined {
  const decoded = decodePath(encoded)
  return decoded !== undefined && encodePath(decoded) === encoded ? decoded : undefined
}

function assetAt(target: string, title: string): AssetReference | undefined {
  const match = AssetTarget.exec(target)
  if (!match) return undefined
  const kind = ownValue(ResourceUriKinds, match[1])
  const id = decodeCanonical(match[2])
  return kind && id && isAssetId(id) ? { kind, id, title } : undefined
}

function workspaceEntryAt(target: string, name: string, type: string): WorkspaceReference | undefined {
  const path = target.startsWith('./') ? decodeCanonical(target.slice(2)) : undefined
  if (!path || !isReferencePath(path) || (type === 'skill' && !SkillPath.test(path))) return undefined
  return { kind: type === 'directory' ? 'directory' : 'file', path, name }
}

/** In order of position; links inside code count too. */
export function parseCanonicalReferenceLinks(text: string): CanonicalLink[] {
  const links: CanonicalLink[] = []
  for (const match of text.matchAll(CanonicalShape)) {
    const [whole, writtenLabel, target, type] = match
    const label = target && readLabel(text, match.index, writtenLabel)
    if (!label) continue

    const reference = type === 'asset' ? assetAt(target, label) : workspaceEntryAt(target, label, type)
    if (reference) links.push({ from: match.index, to: match.index + whole.length, reference, skill: type === 'skill' })
  }
  return links
}

function workspaceDestination({ kind, path }: WorkspaceReference, skill: boolean): string | undefined {
  const type = skill ? 'skill' : kind
  if (!isReferencePath(path) || (type === 'skill' && !SkillPath.test(path))) return undefined
  const encoded = encodePath(path)
  return encoded && `./${encoded} "${TitlePrefix}${type}"`
}

function assetDestination({ kind, id }: AssetReference, skill: boolean): string | undefined {
  if (skill || !isAssetId(id)) return undefined
  const encoded = encodePath(id)
  return encoded && `mirt://${kind.replace(/_/g, '-')}/${encoded} "${TitlePrefix}asset"`
}

/** The empty text when the reference or the label cannot be written. */
export function formatReferenceLink(reference: Reference, label = labelOf(reference), skill = false): string {
  const destination = isWorkspaceReference(reference)
    ? workspaceDestination(reference, skill)
    : assetDestination(reference, skill)
  return destination && isReferenceLabel(label) ? `[${escapeLabel(label)}](${destination})` : ''
}
