/*
 * Checks the installed `at` on arrays and strings, with negative, fractional, non-numeric and
 * outlying positions.
 */
import { expect, it } from 'vitest'
import { installElementAt } from './elementAt'

// Node has an `at` of its own; this replaces it, so the cases test the project's version.
installElementAt()

it.each([
  [['a', 'b'], -1, 'b'],
  [['a', 'b'], 1.9, 'b'],
  [['a', 'b'], 'x', 'a'],
  [['a', 'b'], 2, undefined],
  [[], -1, undefined],
  ['量化', -2, '量'],
])('takes from %j at %j', (source, index, element) => {
  expect((source as unknown as { at(index: unknown): unknown }).at(index)).toBe(element)
})

// An enumerable `at` would turn up in every `for…in` over an array.
it('stays out of sight of a loop over keys', () => {
  expect(Object.keys(Array.prototype)).toEqual([])
})
