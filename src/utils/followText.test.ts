import { createRandom } from '@test/support/history/random'
import { expect, it } from 'vitest'
import { followText } from './followText'

it.each([
  ['a line that comes above', 'a\nb|c\nd', 'new\na\nb|c\nd'],
  ['a line that goes above', 'x\na\nb|c', 'a\nb|c'],
  ['lines that a log gains', 'a\nb|', 'a\nb|\nc\nd'],
  ['changes above and below', 'a\nb\n|c\nd\ne', 'A\n1\nb\n|c\nd\nE\n2'],
  ['a change in the same line', 'import| os', 'import| os, re'],
  ['a change of the text around it', 'x = window| * 2', 'y = window| * 30'],
  ['a change of its own line and of the one above', 'a\nn = 2|0\nz', 'b\nb\nn = 2|00\nz'],
  ['the end of a line that is rewritten', 'a\nreturn x|\nz', 'a\nreturn y + x|\nz'],
  ['a line that goes', 'a\nline| 1\nline 2', 'a\n|line 2'],
  ['a text that is replaced', 'abc\nde|f', 'xyz|'],
  ['a text that goes', 'abc|', '|'],
  ['a character of two halves', 'a😀|', 'a😁|'],
])('a caret stays in its place with %s', (_, before, after) => {
  const place = followText(before.replace('|', ''), after.replace('|', ''))(before.indexOf('|'))
  expect(`${after.replace('|', '').slice(0, place)}|${after.replace('|', '').slice(place)}`).toBe(after)
})

it('finds a line again, whatever others have changed around it', () => {
  const random = createRandom('follow text')
  const filler = () => random.pick(['', '    return x', `y${random.below(30)}`])
  for (let round = 0; round < 300; round++) {
    const size = random.pick([1, 3, 20, 200])
    const lines = Array.from({ length: size }, filler)
    const caretLine = random.below(size)
    lines[caretLine] = 'mine = 1'
    const changed = lines.flatMap(line => {
      if (line === 'mine = 1') return line
      return random.pick([[line], [line], [line], [], [filler()], [filler(), line], [line, filler(), filler()]])
    })
    const before = lines.join('\n')
    const after = [...changed, ...Array.from({ length: random.below(3) }, filler)].join('\n')
    const offset = before.indexOf('mine') + random.below(9)
    expect(after.slice(0, followText(before, after)(offset))).toBe(
      after.slice(0, after.indexOf('mine')) + 'mine = 1'.slice(0, offset - before.indexOf('mine')),
    )
  }
})
