/*
 * Checks where a dropped list lands around its trigger: the side, the size limits, the safe edges
 * and windows with too little room. A row gives the anchor as left, top, width and height, then
 * the viewport, the wanted height and the expected result as one text, which the test splits into
 * px values.
 */
import { expect, it } from 'vitest'
import { placeAnchoredPopup, type PopupViewport } from './placement'

const PHONE = { width: 390, height: 800 }
const NOTCHED = { ...PHONE, safeTop: 47, safeBottom: 34, safeLeft: 10, safeRight: 20 }

// On the phone the usable bottom is 800 - 8 = 792. An anchor at 647 leaves 792 - 647 - 40 - 5 =
// 100 px below, just enough; at 648 it leaves 99, and the list goes above. In the tie, both sides
// have 167 px.
it.each<[string, number[], PopupViewport, number, string]>([
  ['below, at least 160 wide and unrounded', [20.5, 100, 90, 40], PHONE, 106, 'bottom 20.5 145 160 106'],
  ['at least 40 high', [20, 100, 200, 40], PHONE, 10, 'bottom 20 145 200 40'],
  ['at most 320 high', [20, 100, 200, 40], PHONE, 9000, 'bottom 20 145 200 320'],
  ['below while it fits, though there is more room above', [20, 647, 200, 40], PHONE, 100, 'bottom 20 692 200 100'],
  ['above once it does not', [20, 648, 200, 40], PHONE, 100, 'top 20 543 200 100'],
  ['below on a tie, cut to the room', [20, 180, 200, 40], { width: 390, height: 400 }, 320, 'bottom 20 225 200 167'],
  ['inside the right and top safe edges', [340, 300, 40, 300], NOTCHED, 320, 'top 202 55 160 240'],
  ['inside the left and bottom safe edges', [0, 60, 40, 500], NOTCHED, 320, 'bottom 18 565 160 193'],
  ['no wider than the window', [20, 100, 90, 40], { width: 150, height: 800 }, 50, 'bottom 8 145 134 50'],
  ['1 px high without any room', [20, 0, 200, 800], PHONE, 100, 'bottom 20 791 200 1'],
  [
    'in sight when the anchor is under the keyboard',
    [20, 700, 200, 40],
    { width: 390, height: 500 },
    100,
    'top 20 392 200 100',
  ],
])('places a popup %s', (_, [left, top, width, height], viewport, wanted, expected) => {
  const [side, ...measures] = expected.split(' ')
  const [x, y, across, high] = measures.map(measure => `${measure}px`)
  expect(placeAnchoredPopup({ left, top, width, height }, viewport, wanted)).toEqual({
    position: 'fixed',
    side,
    left: x,
    top: y,
    width: across,
    height: high,
  })
})
