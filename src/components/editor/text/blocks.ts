/**
 * The text as blocks of lines. An edit replaces only the blocks that it touches, so only those are split, drawn and,
 * in the mini-program, sent to the view again.
 */

export const BLOCK_LINES = 40
const BLOCK_CHARACTERS = 8_000

export interface Block {
  /** Names the block's place on screen; the block that replaces it inherits it. */
  key: number
  /** Every line with its line feed, also the last line of the whole text. */
  text: string
  lines: string[]
}

export interface PlacedBlock {
  block: Block
  /** Counted from 1. */
  firstLine: number
  offset: number
}

let lastKey = 0

/** Spreads the lines evenly: a full block that grows by a line would otherwise shed one block for each line. */
function cut(text: string, freeKeys: number[]): Block[] {
  const all = text.split('\n').slice(0, -1)
  const size = Math.ceil(all.length / Math.ceil(all.length / BLOCK_LINES))
  const blocks: Block[] = []
  let open: Block | undefined
  for (const line of all) {
    if (!open || open.lines.length >= size || open.text.length >= BLOCK_CHARACTERS) {
      open = { key: freeKeys[blocks.length] ?? ++lastKey, text: '', lines: [] }
      blocks.push(open)
    }
    open.lines.push(line)
    open.text += `${line}\n`
  }
  return blocks
}

/** The blocks of `text`. Those of `before` that still stand at its beginning and its end stay the same objects. */
export function splitIntoBlocks(text: string, before: readonly Block[] = []): Block[] {
  const whole = `${text}\n`
  const standsAt = (block: Block, offset: number) => whole.slice(offset, offset + block.text.length) === block.text

  let [head, start] = [0, 0]
  while (head < before.length && standsAt(before[head], start)) start += before[head++].text.length

  let [tail, end] = [before.length, whole.length]
  while (tail > head) {
    const offset = end - before[tail - 1].text.length
    const beginsLine = offset === start || (offset > start && whole[offset - 1] === '\n')
    if (!beginsLine || !standsAt(before[tail - 1], offset)) break
    tail -= 1
    end = offset
  }

  // Lines that are added between two blocks join the earlier one.
  if (head === tail && head > 0 && start < end) start -= before[--head].text.length
  const freeKeys = before.slice(head, tail).map(block => block.key)
  return [...before.slice(0, head), ...cut(whole.slice(start, end), freeKeys), ...before.slice(tail)]
}

export function placeBlocks(blocks: readonly Block[]): PlacedBlock[] {
  let [firstLine, offset] = [1, 0]
  return blocks.map(block => {
    const placed = { block, firstLine, offset }
    firstLine += block.lines.length
    offset += block.text.length
    return placed
  })
}

export function lastLineOf({ block, firstLine }: PlacedBlock): number {
  return firstLine + block.lines.length - 1
}

export interface TextRange {
  start: number
  /** Exclusive. */
  end: number
}

/** Where a line stands in the text, without its line feed. The line must exist. */
export function rangeOfLine(placed: readonly PlacedBlock[], line: number): TextRange {
  const { block, firstLine, offset } = placed.find(candidate => lastLineOf(candidate) >= line)!
  const start = block.lines.slice(0, line - firstLine).reduce((sum, earlier) => sum + earlier.length + 1, offset)
  return { start, end: start + block.lines[line - firstLine].length }
}
