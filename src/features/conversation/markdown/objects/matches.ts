import { codeRanges, takenStretches } from '../../model/links/codeRanges'

/** Character positions; `end` is exclusive. */
export interface TextMatch {
  start: number
  end: number
}

/** The matches of a link's shape that touch neither a code span nor a code block. */
export function matchesOutsideCode(text: string, shape: RegExp): (TextMatch & { groups: string[] })[] {
  if (!text.includes('](')) return []
  const code = takenStretches(text, codeRanges(text))
  return [...text.matchAll(shape)]
    .map(match => ({ start: match.index, end: match.index + match[0].length, groups: match.slice(1) }))
    .filter(({ start, end }) => !code.overlaps({ from: start, to: end }))
}
