/*
 * Checks the tokenizer against written-out tokens, the blocks against a plain split of the text,
 * and the history against its limits. The blocks are carried from edit to edit, so a mistake in
 * reusing old ones would show in a later round.
 */
import { describe, expect, it } from 'vitest'
import { createRandom } from '@test/support/history/random'
import { placeBlocks, rangeOfLine, splitIntoBlocks } from './blocks'
import { EMPTY_HISTORY, recordEdit } from './history'
import { tokenizeLine } from './tokenize'

describe('tokens', () => {
  it.each([
    ["x = 'a#b'  # note", 'python', "x| = |string:'a#b'|  |comment:# note"],
    ['df.close(n) + df.close', 'python', 'df|.|function:close|(|n|) + |df|.|property:close'],
    ['if(x) rank(y)', 'python', 'keyword:if|(|x|) |function:rank|(|y|)'],
    ['rank(close) def', 'formula', 'keyword:rank|(|close|) |def'],
    ['3.14 1e5 0x1F 123abc x1', 'python', 'number:3.14| 1e5 0x1F 123abc |x1'],
    ['"a\\"b" \'open # c', 'python', 'string:"a\\"b"| \'|open| |comment:# c'],
    ['', 'python', ''],
  ] as const)('of %s', (line, language, expected) => {
    // Writes a token as kind:text and a plain one as its text alone, joined by "|". An empty line
    // still has one token, an empty plain one.
    const tokens = tokenizeLine(line, language).map(({ kind, text }) => (kind === 'plain' ? text : `${kind}:${text}`))
    expect(tokens).toEqual(expected.split('|'))
  })
})

describe('blocks', () => {
  it('hold exactly the lines of the text after any edit', () => {
    const random = createRandom('blocks')
    let text = 'a\n'.repeat(200)
    let blocks = splitIntoBlocks(text)
    for (let edit = 0; edit < 1_000; edit++) {
      // Both ends of the text are picked on purpose, since blocks are kept from the beginning and
      // from the end.
      const at = random.pick([0, text.length, random.below(text.length), random.below(text.length)])
      const inserted = random.pick(['', 'a', '\n', 'a\n', 'a\nb\n'.repeat(40)])
      text = text.slice(0, at) + inserted + text.slice(at + random.pick([0, 1, 2, 150]))
      blocks = splitIntoBlocks(text, blocks)

      const lines = text.split('\n')
      const line = random.below(lines.length)
      const { start, end } = rangeOfLine(placeBlocks(blocks), line + 1)
      expect(blocks.flatMap(block => block.lines)).toEqual(lines)
      expect([text.slice(0, start).split('\n').length, text.slice(start, end)]).toEqual([line + 1, lines[line]])
      // A key names a place on screen, so no two blocks may share one.
      expect(new Set(blocks.map(block => block.key)).size).toBe(blocks.length)
    }
  })

  it('stay the same objects but for the one that a keystroke touches', () => {
    // Each line takes 40 characters with its line feed, so offset 100,005 lies inside the line
    // with index 2,500. No line is added, and every key must stay.
    const text = Array.from({ length: 5_000 }, (_, index) => `${index}`.padEnd(39, '.')).join('\n')
    const before = splitIntoBlocks(text)
    const after = splitIntoBlocks(`${text.slice(0, 100_005)}x${text.slice(100_005)}`, before)
    expect(after.filter(block => !before.includes(block))).toHaveLength(1)
    expect(after.map(block => block.key)).toEqual(before.map(block => block.key))
  })
})

it.each([
  [10, 30],
  [1_000_000, 2],
])('the history keeps, of 40 texts of %i characters, %i', (length, kept) => {
  let history = EMPTY_HISTORY
  // Every edit is its own step here, so only the limits drop any: 30 entries for the short texts,
  // 2,500,000 characters for the long, which leaves room for two.
  for (let edit = 0; edit < 40; edit++) history = recordEdit(history, 'x'.repeat(length), 0, true)
  expect(history.undo).toHaveLength(kept)
})
