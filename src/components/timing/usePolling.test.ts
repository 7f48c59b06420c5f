/*
 * Runs `usePollingWhile` on fake time from 0, with a round that takes 300 ms and then fails.
 * `startLoop` records when each round began and whether its result was still wanted at its end.
 * The clock is moved with the async calls, so that awaited rounds settle between timers.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { usePollingWhile, type PollOptions } from './usePolling'

const ROUND_MS = 300

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

function startLoop(options: PollOptions) {
  const isRunning = ref(true)
  const starts: number[] = []
  const wanted: boolean[] = []
  const scope = effectScope()

  async function round(isWanted: () => boolean) {
    starts.push(Date.now())
    await new Promise(resolve => setTimeout(resolve, ROUND_MS))
    wanted.push(isWanted())
    throw new Error('offline')
  }

  async function setRunning(value: boolean) {
    isRunning.value = value
    await nextTick()
  }

  const poller = scope.run(() => usePollingWhile(() => isRunning.value, round, options))!
  return { starts, wanted, scope, poller, setRunning }
}

it('counts the pause from the end of a round, even a failed one, and leaves no timer behind', async () => {
  const { starts, scope } = startLoop({ pauseMs: 1000 })
  await vi.advanceTimersByTimeAsync(3000)
  // The first round ends at 300, and 1000 later the next begins at 1300; that one ends at 1600,
  // which gives 2600.
  expect(starts).toEqual([0, 1300, 2600])
  scope.stop()
  expect(vi.getTimerCount()).toBe(0)
})

it('rests while hidden, reads at once on return, and drops the round of an earlier visit', async () => {
  const { starts, wanted, setRunning } = startLoop({ pauseMs: 1000 })
  await vi.advanceTimersByTimeAsync(100)
  // Restarting at 100 leaves the first round pending until 300, when it finds itself unwanted. The
  // second ends at 400 and is wanted; its successor, due at 1400, is cancelled by the stop at
  // 1100.
  await setRunning(false)
  await setRunning(true)
  await vi.advanceTimersByTimeAsync(1000)
  await setRunning(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(starts).toEqual([0, 100])
  expect(wanted).toEqual([false, true])
})

it('rests while there is no pause to count, until it is told of one', async () => {
  let pauseMs: number | null = null
  const { starts, poller } = startLoop({ pauseMs: () => pauseMs, startsWithPause: true })
  await vi.advanceTimersByTimeAsync(5000)
  pauseMs = 1000
  poller.reschedule()
  await vi.advanceTimersByTimeAsync(1100)
  // The pause counts from `reschedule` at 5000, not from the start of the loop.
  expect(starts).toEqual([6000])
})
