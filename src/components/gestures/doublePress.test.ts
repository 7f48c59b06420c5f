import { expect, it } from 'vitest'
import { createDoublePressFilter } from './doublePress'

it('takes the second half of a double click for a repetition, and a later press for one of its own', () => {
  let time = 1_000_000
  const isRepeatedPress = createDoublePressFilter(() => time)
  const pressAfter = (ms: number) => {
    time += ms
    return isRepeatedPress()
  }

  expect([0, 200, 200, 700, 499, 500, -60_000, 100].map(pressAfter)).toEqual([
    ...[false, true, true, false, true, false],
    // The device's clock was set back a minute.
    ...[false, true],
  ])
})
