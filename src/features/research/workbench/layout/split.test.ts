/*
 * Checks the two widths at their limits and after a key press, then what is read back from
 * storage. At 1000 px the left half can take at most 1000 - 480 - 14 = 506.
 */
import { expect, it, vi } from 'vitest'
import { useFactorDetailSplit } from './useFactorDetailSplit'

const splitOf = (width: number, userId = '1001') =>
  useFactorDetailSplit({ areaWidth: () => width, userId: () => userId })

it.each([
  [960, '', 466, 480],
  [1000, '', 500, 486],
  [1000, 'End', 506, 480],
  [1000, 'Home', 360, 626],
  [1000, 'ArrowLeft', 480, 506],
])('divides %i px after the key "%s" into %i and %i', (width, key, left, right) => {
  const split = splitOf(width, '')
  split.keydown({ key, preventDefault: vi.fn() })
  expect([split.leftWidth, split.rightWidth]).toEqual([left, right])
})

it("keeps each user's width, also through a window that is too narrow for it", () => {
  const wide = splitOf(1600)
  wide.move(900.4)
  wide.store()
  // The stored 900 is cut to 506 at 1000 px, yet returns at 1600; user 1002 has no choice and gets
  // half, 800.
  expect([splitOf(1000), splitOf(1600), splitOf(1600, '1002')].map(split => split.leftWidth)).toEqual([506, 900, 800])
})
