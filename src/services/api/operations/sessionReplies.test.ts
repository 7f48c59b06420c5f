/*
 * Feeds `readTurnsPage` damaged turns and then a text in place of the list, to tell damage that is
 * left out from damage that fails.
 */
import { expect, it } from 'vitest'
import { readTurnsPage } from './sessionReplies'

it('keeps what can be read of damaged turns, and refuses a reply without a list of them', () => {
  const turns = [null, { id: 'a' }, { id: 'b', messages: [null, { id: 'm' }], runs: [7] }]
  expect(readTurnsPage({ turns }).turns).toEqual([
    { id: 'a', messages: [], runs: [] },
    { id: 'b', messages: [{ id: 'm', content: '' }], runs: [] },
  ])
  expect(() => readTurnsPage({ turns: 'none' })).toThrow('数据格式有误')
})
