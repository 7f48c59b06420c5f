import { parseMessageBlocks } from '../blocks/messageBlocks'
import { createPieceMemory } from '../blocks/pieces'
import type { MessageBlock, TextLook } from '../blocks/types'
import { normalizeLineEnds } from '../converter/lines'
import { stripThinking } from '../converter/stripThinking'
import { splitSettledStretches } from './settledStretches'
import { steadyTail, withoutOpenThinkTag } from './steadyTail'

/** A full group is the same list ever after, so drawing passes it by and a long answer grows as cheaply as a short one. */
export type BlockGroups = readonly (readonly MessageBlock[])[]

const GROUP_SIZE = 32

export function startsWithText(text: string, start: string): boolean {
  // Many times faster on long texts than `startsWith`, which compares character by character.
  return text.slice(0, start.length) === start
}

function withBlocks(groups: BlockGroups, blocks: readonly MessageBlock[]): BlockGroups {
  const result = [...groups]
  for (const block of blocks) {
    const last = result[result.length - 1]
    if (last && last.length < GROUP_SIZE) result[result.length - 1] = [...last, block]
    else result.push([block])
  }
  return result
}

/**
 * Parses a text that grows: its settled beginning once, and only the rest again. A finished text is cut in the same
 * places, so it looks as it did while it arrived, and no one piece is too big for the mini-program to send to its view.
 */
export function createStreamParser(look: TextLook) {
  const memory = createPieceMemory()
  const context = { ...look, memory }
  let settledText = ''
  let settledGroups: BlockGroups = []

  return function reparseStreamingBlocks(content: string, isArriving: boolean): BlockGroups {
    const text = normalizeLineEnds(stripThinking(isArriving ? withoutOpenThinkTag(content) : content))
    if (!startsWithText(text, settledText)) {
      settledText = ''
      settledGroups = []
    }

    memory.startRound()
    const { settled, open } = splitSettledStretches(text.slice(settledText.length))
    const settledBlocks = settled.flatMap(stretch => parseMessageBlocks(stretch, context))
    settledGroups = withBlocks(settledGroups, settledBlocks)
    settledText = text.slice(0, text.length - open.length)
    return withBlocks(settledGroups, parseMessageBlocks(isArriving ? steadyTail(open) : open, context))
  }
}
