import type { MessageBlock } from '../blocks/types'
import { readHeadingLine, underlinedLevel } from '../converter/lines'
import { BLOCK_GAP, HeadingSizes, SPACE_ABOVE_HEADING } from '../converter/styles'

function leadingHeadingLevel(block: MessageBlock): number | undefined {
  if (block.kind !== 'markdown') return block.kind === 'heading' ? block.level : undefined
  const [first, second] = block.content.split('\n', 2)
  return readHeadingLine(first)?.level ?? underlinedLevel(first, second)
}

/** Converted HTML is flush at its edges. This puts back the room that a block would have had inside one long text. */
export function spaceAbove(block: MessageBlock): string {
  const level = leadingHeadingLevel(block)
  return `${level ? SPACE_ABOVE_HEADING * HeadingSizes[level - 1] : BLOCK_GAP}em`
}
