/*
 * Checks under fake timers that a restart pushes the work back and that a stopped scope silences
 * it.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useDelay } from './useDelay'

afterEach(() => void vi.useRealTimers())

it('does its work once after the last restart, and never after its screen has gone', () => {
  vi.useFakeTimers()
  const work = vi.fn()
  const scope = effectScope()
  const delay = scope.run(() => useDelay(work, 900))!
  delay.restart()
  // 800 ms falls short of 900; the restart moves the deadline to 1700.
  vi.advanceTimersByTime(800)
  delay.restart()
  vi.advanceTimersByTime(1000)
  expect(work).toHaveBeenCalledOnce()

  scope.stop()
  delay.restart()
  vi.advanceTimersByTime(1000)
  expect(work).toHaveBeenCalledOnce()
})
