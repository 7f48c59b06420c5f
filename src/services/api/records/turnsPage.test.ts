/*
 * Checks how readTurnsPage repairs a reply: null and 7 are dropped as non-records, and turn a,
 * which lacks both lists, gets empty ones.
 */
import { expect, it } from 'vitest'
import { readTurnsPage } from './turnsPage'

it('keeps what can be read of damaged turns, and refuses a reply without a list of them', () => {
  const turns = [null, { id: 'a' }, { id: 'b', messages: [null, { id: 'm' }], runs: [7] }]
  expect(readTurnsPage({ turns }).turns).toEqual([
    { id: 'a', messages: [], runs: [] },
    { id: 'b', messages: [{ id: 'm' }], runs: [] },
  ])
  expect(() => readTurnsPage({ turns: 'none' })).toThrow('对话记录的格式不正确')
})
