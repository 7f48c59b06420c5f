/*
 * Plays presses and their taps against the shared list of noted presses, and checks which taps are
 * left out. A press has to be noted before its tap asks, since `isStrayPress` looks for the newest
 * press that is no later than the tap. The list lives as long as the module, so the tests share
 * one clock that only moves forward.
 */
import { expect, it } from 'vitest'
import { isStrayPress, notePageMove, notePress, spendPress } from './strayPress'

let now = 0

/** Each row: the pause before the press in ms, its distance from the first one in px, what is pressed, if anything. */
function pressInTurn(presses: [pause: number, x: number, taker: string][]) {
  // Ten seconds put whatever an earlier test pressed far outside the time of a double press.
  now += 10_000
  return presses.map(([pause, x, taker]) => {
    notePress({ x, y: 0, at: (now += pause) })
    // An empty taker never asks, so its press stays without effect and can't be the first half of
    // a double one.
    return taker && isStrayPress(taker, { timeStamp: now + 80, detail: { x, y: 0 } }) ? 'left out' : taker
  })
}

it.each([
  [
    'what a double press uncovers',
    [
      [0, 0, 'edit'],
      [200, 3, 'delete'],
    ],
    ['edit', 'left out'],
  ],
  [
    'a nervous third press',
    [
      [0, 0, 'edit'],
      [150, 0, 'delete'],
      [150, 0, 'delete'],
    ],
    ['edit', 'left out', 'left out'],
  ],
  [
    'a button that goes on being pressed',
    [
      [0, 0, 'a'],
      [300, 0, 'b'],
      [300, 0, 'b'],
    ],
    ['a', 'left out', 'b'],
  ],
  [
    'a stepper',
    [
      [0, 0, '+'],
      [90, 0, '+'],
      [90, 0, '+'],
    ],
    ['+', '+', '+'],
  ],
  [
    'a neighbour',
    [
      [0, 0, 'a'],
      [90, 24, 'b'],
    ],
    ['a', 'b'],
  ],
  [
    'a press that missed its button',
    [
      [0, 0, ''],
      [300, 10, 'a'],
    ],
    ['', 'a'],
  ],
  [
    'a slow second press',
    [
      [0, 0, 'a'],
      [500, 0, 'b'],
    ],
    ['a', 'b'],
  ],
] as const)('%s', (_, presses, heard) => {
  // In the row with pauses of 300 ms, the second press is left out and loses its effect. The third
  // is then measured from the first, 600 ms back, and is heard.
  expect(pressInTurn(presses.map(press => [...press]))).toEqual(heard)
})

it('tells taps apart that come after the next touch, and takes keys and screen readers at any time', () => {
  now += 10_000
  notePress({ x: 0, y: 0, at: now })
  notePress({ x: 0, y: 0, at: now + 200 })
  const detail = { x: 0, y: 0 }
  const taps = [
    ['row', { timeStamp: now + 80, detail }],
    ['restart', { timeStamp: now + 280, detail }],
    ['restart', { timeStamp: now + 290, detail: 0 }],
    ['restart', { timeStamp: now + 290, detail: {} }],
  ] as const
  // The order matters: `row` must take the first press, or the tap at 280 ms would find none with
  // an effect before it. The last two events carry no place and no click count, so they pass as
  // made without a pointer.
  expect(taps.map(([taker, event]) => isStrayPress(taker, event))).toEqual([false, true, false, false])
})

it('leaves out the second half of a double tap on a text field, whose keyboard has moved a button there', () => {
  now += 10_000
  notePress({ x: 0, y: 0, at: now })
  // Nobody took the first press, so without this call it would have no effect and the second would
  // be heard.
  notePageMove()
  notePress({ x: 0, y: 0, at: now + 200 })
  expect(isStrayPress('cancel', { timeStamp: now + 280, detail: { x: 0, y: 0 } })).toBe(true)
})

it('keeps the release of a long press from what has come up under the finger', () => {
  now += 10_000
  notePress({ x: 0, y: 0, at: now })
  spendPress()
  expect(isStrayPress('menu', { timeStamp: now + 1_500, detail: 1 })).toBe(true)
  // Only the held press is spent; the next one is noted afresh and reaches the menu.
  expect(pressInTurn([[0, 0, 'menu']])).toEqual(['menu'])
})
