import { sharedEnds } from '@/utils/followText'

/**
 * A text area knows only line feeds, and lets the user type before a byte order mark. So it is given the text without
 * either, and what the user leaves alone keeps its bytes.
 */
const BYTE_ORDER_MARK = '\uFEFF'

export function asShown(text: string): string {
  return text.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n')
}

function countLineFeeds(text: string): number {
  return text.split('\n').length - 1
}

/** How many lines end before the first and after the last difference. */
function unchangedLineEnds(before: string, after: string): [number, number] {
  const [start, end] = sharedEnds(before, after)
  return [countLineFeeds(after.slice(0, start)), countLineFeeds(after.slice(after.length - end))]
}

/** `original` after the user has changed its shown form to `edited`. New lines end as the file's first one does. */
export function withEdits(original: string, edited: string): string {
  const shown = asShown(original)
  if (shown === original) return edited

  const lineEnds = original.match(/\r\n?|\n/g) ?? []
  const [before, after] = unchangedLineEnds(shown, edited)
  const changed = lineEnds.slice(before, lineEnds.length - after)
  const changedCount = countLineFeeds(edited) - before - after
  if (changed.length !== changedCount) {
    const usual = lineEnds.find(lineEnd => lineEnd !== '\r') ?? '\n'
    lineEnds.splice(before, changed.length, ...Array<string>(changedCount).fill(usual))
  }

  let line = 0
  const mark = original.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
  const restored = edited.replace(/\n/g, (_, at: number) => {
    const lineEnd = lineEnds[line++]
    // Two line ends that have come to touch must not become one.
    const wouldJoin = lineEnd === '\n' && edited[at - 1] === '\n' && lineEnds[line - 2] === '\r'
    return wouldJoin ? '\r\n' : lineEnd
  })
  return mark + restored
}
