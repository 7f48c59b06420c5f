import { codeRanges, takenStretches } from '../../model/links/codeRanges'

/** Character positions; `end` is exclusive. */
export interface TextMatch {
  start: number
  end: number
}

type ShapeMatch = TextMatch & { groups: string[] }

/** The matches of a link's shape that touch neither a code span nor a code block. */
export function matchesOutsideCode(text: string, shape: RegExp): ShapeMatch[] {
  if (!text.includes('](')) return []
  const code = takenStretches(text, codeRanges(text))
  const matches: ShapeMatch[] = []
  for (const match of text.matchAll(shape)) {
    // Without a label it is an escape that the shape steps over. A hostile text holds little else.
    if (match[1] === undefined) continue
    const [start, end] = [match.index, match.index + match[0].length]
    if (!code.overlaps({ from: start, to: end })) matches.push({ start, end, groups: match.slice(1) })
  }
  return matches
}
