/** Character positions; `to` is exclusive. */
export interface TextRange {
  from: number
  to: number
}

/** Marks stretches of a text as taken. Asking costs the length of the stretch, however many there are. */
export function takenStretches(text: string, ranges: readonly TextRange[]) {
  const marks = new Uint8Array(text.length)
  const take = ({ from, to }: TextRange) => void marks.fill(1, from, to)
  ranges.forEach(take)
  return { take, overlaps: ({ from, to }: TextRange) => marks.subarray(from, to).includes(1) }
}

/** A fence counts also behind the markers of quotes and list items. */
const FenceLine = /^(?:[\s>]|(?:[-+*]|\d+[.)])\s)*(`{3,}|~{3,})([\s\S]*)$/
const RestOfClosingLine = /^[\s`~]*$/

function fencedBlocks(text: string): TextRange[] {
  const blocks: TextRange[] = []
  let open: { from: number; fence: string } | undefined
  let lineStart = 0

  for (const line of text.split('\n')) {
    const [, fence, rest] = FenceLine.exec(line) ?? []
    if (fence && !open) {
      open = { from: lineStart, fence }
    } else if (fence && open && fence.startsWith(open.fence) && RestOfClosingLine.test(rest)) {
      blocks.push({ from: open.from, to: lineStart + line.length })
      open = undefined
    }
    lineStart += line.length + 1
  }
  if (open) blocks.push({ from: open.from, to: text.length })
  return blocks
}

function inlineSpans(text: string, blocks: readonly TextRange[]): TextRange[] {
  const runs = [...text.matchAll(/`+/g)].map(match => ({ from: match.index, length: match[0].length }))
  const lastRunOfLength = new Map(runs.map(({ length }, index) => [length, index]))
  const fenced = takenStretches(text, blocks)
  const spans: TextRange[] = []

  for (let opening = 0; opening < runs.length; opening++) {
    const { from, length } = runs[opening]
    if (lastRunOfLength.get(length) === opening || fenced.overlaps({ from, to: from + 1 })) continue

    let closing = opening + 1
    while (runs[closing].length !== length) closing++

    spans.push({ from, to: runs[closing].from + length })
    opening = closing
  }
  return spans
}

/** Where a markdown text holds code: its fenced blocks, then its inline spans. */
export function codeRanges(text: string): TextRange[] {
  const blocks = fencedBlocks(text)
  return [...blocks, ...inlineSpans(text, blocks)]
}
