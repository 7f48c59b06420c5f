/*
 * Feeds the double-press filter scripted clocks and checks which presses it calls repetitions,
 * first by the pauses alone, then with event times that differ from the handling times.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createDoublePressFilter } from './doublePress'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('takes the second half of a double click for a repetition, and a later press for one of its own', () => {
  let time = 1_000_000
  const isRepeatedPress = createDoublePressFilter(() => time)
  const pressAfter = (ms: number) => {
    time += ms
    return isRepeatedPress()
  }

  // Each pause counts from the press just before, itself a repetition or not. The first press has
  // none before it, so its pause is infinite.
  expect([0, 200, 200, 700, 499, 500, -0.5, -60_000, 100].map(pressAfter)).toEqual([
    ...[false, true, true, false, true, false],
    // Two halves of the same millisecond.
    true,
    // The device's clock was set back a minute.
    ...[false, true],
  ])
})

it('counts from the press itself, which a browser busy drawing hands over late', () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  const isRepeatedPress = createDoublePressFilter()
  const press = ([pressedAt, handledAt]: number[]) => {
    vi.advanceTimersByTime(handledAt - performance.now())
    vi.stubGlobal('window', { event: { timeStamp: pressedAt } })
    return isRepeatedPress()
  }

  // By handling time the pauses would be 890 and 510 ms, and no press would repeat. By press time
  // they are 200 and 1200 ms.
  const presses = [
    [1000, 1010],
    [1200, 1900],
    [2400, 2410],
  ]
  expect(presses.map(press)).toEqual([false, true, false])
})
