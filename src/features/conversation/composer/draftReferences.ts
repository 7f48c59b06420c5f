import type { WorkspaceReference } from '@/services/api/records/references'
import { REFERENCE_LIMIT } from '@/stores/next/limits'
import { parseCanonicalReferenceLinks, referenceKey, type Reference } from '../model/referenceLinks'

export const TOO_MANY_REFERENCES = `最多引用 ${REFERENCE_LIMIT} 个资源`

export function countDistinctReferences(references: readonly Reference[]): number {
  return new Set(references.map(referenceKey)).size
}

export function isImageReference({ kind, path }: WorkspaceReference): boolean {
  return kind === 'file' && /\.(?:bmp|png|jpe?g|webp|gif)$/i.test(path)
}

/** The text without its links to the reference, and the caret where it was among the words that are left. */
export function cutReferenceLinks(text: string, caret: number, reference: Reference) {
  return parseCanonicalReferenceLinks(text)
    .filter(link => referenceKey(link.reference) === referenceKey(reference))
    .reduceRight(
      (left, { from, to }) => ({
        text: left.text.slice(0, from) + left.text.slice(to),
        caret: left.caret > from ? left.caret - (Math.min(left.caret, to) - from) : left.caret,
      }),
      { text, caret },
    )
}
