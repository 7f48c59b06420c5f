/*
 * Checks finding and replacing together: each row searches a text, replaces all matches and
 * compares the whole result. The switches are off unless a row turns one on.
 */
import { expect, it } from 'vitest'
import { findMatches, replaceMatches, type SearchOptions } from './matches'

const LITERAL = { isCaseSensitive: false, isWholeWord: false, isPattern: false }

// In the last row group 2 took no part and group 19 does not exist; both become empty, while $&
// and $0 both give the whole match. A literal search keeps "$&" as it is typed.
it.each<[string, string, Partial<SearchOptions>, string, string]>([
  ['a ab a_b A', 'a', { isWholeWord: true }, '·', '· ab a_b ·'],
  ['a A', 'A', { isCaseSensitive: true }, '·', 'a ·'],
  ['a.b axb', 'a.b', {}, '$&', '$& axb'],
  ['abc', 'x*', { isPattern: true }, '·', 'abc'],
  ['a\na', '^a', { isPattern: true }, '·', '·\na'],
  ['a=b c=d', '(\\w+)=(\\w+)', { isPattern: true }, '$2=$1', 'b=a d=c'],
  ['a', '(a)(b)?', { isPattern: true }, '$$|$&|$0|$2|$19', '$|a|a||'],
])('in %j replaces %j (%j) by %j', (text, query, options, replacement, expected) => {
  const { matches } = findMatches(text, query, { ...LITERAL, ...options })
  expect(replaceMatches(text, matches, replacement)).toBe(expected)
})

it('counts lines, stops at 10,000 matches, and tells of a broken pattern', () => {
  expect(findMatches('a\n\nba a\na', 'a', LITERAL).matches.map(match => match.line)).toEqual([1, 3, 3, 4])
  expect(findMatches('a'.repeat(10_001), 'a', LITERAL).matches).toHaveLength(10_000)
  expect(findMatches('(', '(', { ...LITERAL, isPattern: true })).toEqual({ matches: [], error: '正则表达式无效' })
})
