/*
 * Runs the launch store on fake timers, from the start of the splash to its completion. One test
 * measures the delay for each platform and motion setting, the other calls steps too early and
 * again too late.
 */
import { usePlatform } from '@test/support/fakePlatform'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useLaunchStore } from './launch'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['web', false, 2600],
  ['weixin', false, 3100],
  ['weixin', true, 360],
] as const)(
  'on %s (reduced motion: %s) hands off %i ms after the first splash',
  async (kind, reducedMotion, delayMs) => {
    usePlatform(kind)
    const launch = useLaunchStore(createPinia())
    const released = vi.fn()
    launch.start({ reducedMotion })
    void launch.waitForHandoff().then(released)
    void launch.waitForHandoff().then(released)
    launch.markReady()
    launch.markReady()
    // The second `markReady` must not start another timer.
    expect(vi.getTimerCount()).toBe(1)

    // The async form also lets promise callbacks run, so `released` is counted correctly on both
    // sides of the last millisecond.
    await vi.advanceTimersByTimeAsync(delayMs - 1)
    expect([launch.state, released.mock.calls.length]).toEqual(['showing', 0])
    await vi.advanceTimersByTimeAsync(1)
    expect([launch.state, released.mock.calls.length]).toEqual(['handoff', 2])
  },
)

it('completes only after the hand-off, and then for good', async () => {
  const launch = useLaunchStore(createPinia())
  launch.start()
  launch.beginLeaving()
  launch.pageReady()
  expect(launch.state).toBe('leaving')

  launch.enterHandoff()
  launch.pageReady()
  // Neither call may move a completed launch back, and the wait below must resolve without a new
  // hand-off.
  launch.start()
  launch.enterHandoff()
  await launch.waitForHandoff()
  expect(launch.state).toBe('complete')
})
