/** Finds the links of a text outside its code, also in the looser forms that the agent writes. */
import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'
import { TitlePrefix, parseCanonicalReferenceLinks, type CanonicalLink } from './canonical'
import { codeRanges, takenStretches } from './codeRanges'
import { readLabel, unescapeLabel } from './markdownLink'
import { labelOf, withoutRepeats } from './reference'
import { parseResourceUri } from './resourceUri'
import { decodePath, isReferencePath } from './validity'

export interface ReferenceLink extends CanonicalLink {
  label: string
}

/**
 * Both also match escapes, to step over them, and no address runs on into the next link: a search to the end of the text
 * from each of many brackets would take quadratic time.
 */
const PlainLink = /\\[\\[]|\[((?:[^\\[\]\r\n]|\\.)*)\]\(([^\s()<>]+(?:\([^\s()<>]*\)[^\s()<>]*)*)(?:\s+"([^"]*)")?\)/g
const ResourceLink = /\\[\\[]|\[((?:[^\\[\]\r\n]|\\.)*)\]\((mirt:\/\/[^\s()]+)(?:\s+"[^"]*")?\)/gi
const BareAddress = /(^|[\s<])(mirt:\/\/[^\s<>]+)(?=$|[\s>])/gi
/** The last one is the workspace as the agent sees it in its sandbox. */
const WorkspaceRoots = ['./', 'workspace://', '/home/mirt/workspace/']
const LeadsElsewhere = /^(?:[a-z][a-z0-9+.-]*:|[/?#])/i

function workspaceFileAt(target: string, name: string): WorkspaceReference | undefined {
  const root = WorkspaceRoots.find(prefix => target.startsWith(prefix)) ?? ''
  if (!root && LeadsElsewhere.test(target)) return undefined
  const path = decodePath(target.slice(root.length).split(/[?#]/)[0])
  return path && isReferencePath(path) ? { kind: 'file', path, name } : undefined
}

function plainLinks(text: string): ReferenceLink[] {
  const links: ReferenceLink[] = []
  for (const match of text.matchAll(PlainLink)) {
    const [whole, writtenLabel, target, title = ''] = match
    const label = target && readLabel(text, match.index, writtenLabel)
    // A canonical link that failed its checks must not slip through the looser ones.
    if (!label || title.startsWith(TitlePrefix)) continue

    const reference = parseResourceUri(target, label) ?? workspaceFileAt(target, label)
    if (reference) links.push({ from: match.index, to: match.index + whole.length, reference, label, skill: false })
  }
  return links
}

function bareAddresses(text: string): (ReferenceLink & { reference: AssetReference })[] {
  return [...text.matchAll(BareAddress)].flatMap(match => {
    const [, before, address] = match
    const reference = parseResourceUri(address)
    const from = match.index + before.length
    return reference ? { from, to: from + address.length, reference, label: labelOf(reference), skill: false } : []
  })
}

/** In order of position, none overlapping another. A user's message is searched for canonical links only. */
export function findReferenceLinks(text: string, canonicalOnly = false): ReferenceLink[] {
  if (!/\[|mirt:\/\//i.test(text)) return []

  const canonical = parseCanonicalReferenceLinks(text).map(link => ({ ...link, label: labelOf(link.reference) }))
  const candidates = canonicalOnly ? canonical : [...canonical, ...plainLinks(text), ...bareAddresses(text)]
  const taken = takenStretches(text, codeRanges(text))
  const links: ReferenceLink[] = []

  for (const candidate of candidates) {
    if (taken.overlaps(candidate)) continue
    taken.take(candidate)
    links.push(candidate)
  }
  return links.sort((a, b) => a.from - b.from)
}

function withCodeBlankedOut(text: string): string {
  const prose: string[] = []
  let position = 0
  for (const { from, to } of codeRanges(text).sort((a, b) => a.from - b.from)) {
    prose.push(text.slice(position, from), ' '.repeat(to - from))
    position = to
  }
  return prose.join('') + text.slice(position)
}

/** The assets that a text names outside its code, each once: those in links first, then bare addresses. */
export function extractResourceUris(text: string): AssetReference[] {
  const prose = withCodeBlankedOut(text)
  const linked = [...prose.matchAll(ResourceLink)].flatMap(
    ([, writtenLabel, address]) => (address && parseResourceUri(address, unescapeLabel(writtenLabel))) || [],
  )
  return withoutRepeats([...linked, ...bareAddresses(prose).map(link => link.reference)])
}
