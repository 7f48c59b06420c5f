import { clamp } from '@/utils/values'
import { isEscaped } from '../model/links/markdownLink'
import {
  extractReferences,
  parseCanonicalReferenceLinks,
  type ReferenceLists,
  type TextRange,
} from '../model/referenceLinks'

interface TokenInsertion {
  text: string
  /** Right after the token. */
  caret: number
  references: ReferenceLists
  /** Of both lists together. */
  count: number
}

/** A caret inside a link moves to its nearer end; a selection grows over every link it cuts. */
function aroundLinks(range: TextRange, links: readonly TextRange[]): TextRange {
  const cut = links.filter(link => link.from < range.to && range.from < link.to)
  if (cut.length === 0) return range
  if (range.from < range.to) {
    return { from: Math.min(range.from, cut[0].from), to: Math.max(range.to, cut[cut.length - 1].to) }
  }
  const [{ from, to }] = cut
  const caret = range.from - from < to - range.from ? from : to
  return { from: caret, to: caret }
}

/** After "!" a link would be an image, and after an open backslash its bracket would be escaped. */
function wouldSpoilLink(before: string): boolean {
  return before.endsWith('!') || isEscaped(before, before.length)
}

/** Puts a reference link in place of a range of the text, without ever splitting a link that is there. */
export function insertReferenceToken(text: string, range: TextRange, token: string): TokenInsertion {
  const start = clamp(range.from, 0, text.length)
  const wanted = { from: start, to: clamp(range.to, start, text.length) }
  const { from, to } = aroundLinks(wanted, parseCanonicalReferenceLinks(text))

  const before = text.slice(0, from)
  const head = before + (wouldSpoilLink(before) ? ' ' : '') + token
  const newText = head + text.slice(to)
  const references = extractReferences(newText)
  const count = references.workspaceReferences.length + references.assetReferences.length
  return { text: newText, caret: head.length, references, count }
}
