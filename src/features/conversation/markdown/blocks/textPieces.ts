import type { ColorTheme } from '@/components/colors/themeTokens'
import { showableText } from '@/platform/screen/longText'
import { isListLine, normalizeLineEnds } from '../converter/lines'
import { splitSettledStretches } from '../streaming/settledStretches'
import { parseMessageBlocks } from './messageBlocks'
import { codePieces, createPieceMemory } from './pieces'
import type { MessageBlock } from './types'

const PIECE_CHARACTERS = 8000
/** Its HTML can still be sent at once, even if it is all short pieces of code. Hardly any paragraph is longer. */
const MAX_PARAGRAPH_CHARACTERS = 16_000

/** Lists are cut where they are drawn. What else is too long goes on in a new paragraph. */
function cutParagraph(block: MessageBlock): MessageBlock[] {
  if (block.kind !== 'markdown' || block.content.length <= MAX_PARAGRAPH_CHARACTERS) return [block]
  const lines = block.content.split('\n')
  if (lines.some(isListLine)) return [block]
  return codePieces(lines).map(piece => ({ kind: 'markdown', content: showableText(piece.join('\n')) }))
}

/** Cuts a long text, without looking for objects in it, so that each piece can be sent to the mini-program's view. */
export function textPieces(text: string, theme: ColorTheme): MessageBlock[][] {
  const { settled, open } = splitSettledStretches(normalizeLineEnds(text))
  const pieces: string[] = []
  for (const stretch of [...settled, open]) {
    const last = pieces.length - 1
    const isRoomLeft = last >= 0 && pieces[last].length + stretch.length < PIECE_CHARACTERS
    if (isRoomLeft) pieces[last] += `\n${stretch}`
    else pieces.push(stretch)
  }

  const context = { theme, memory: createPieceMemory() }
  return pieces.map(content =>
    content.length <= PIECE_CHARACTERS
      ? [{ kind: 'markdown', content }]
      : parseMessageBlocks(content, context, false).flatMap(cutParagraph),
  )
}
