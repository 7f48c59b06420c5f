/*
 * Checks on fake timers that a newer page change replaces the earlier one together with its time
 * limit.
 */
import { platform } from '@test/support/fakePlatform'
import { createPinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { useNavigationTransitionStore } from './navigationTransition'

afterEach(() => void vi.useRealTimers())

it('ends by itself 1200 ms after the latest page change began, and takes the loading indicator along', () => {
  vi.useFakeTimers()
  const transition = useNavigationTransitionStore(createPinia())
  transition.begin('/a')
  vi.advanceTimersByTime(1000)
  transition.begin('/b')
  // The clock is now at 2199 ms. The timer of '/a' was due at 1200 and would have ended '/b' had
  // it not been cancelled.
  vi.advanceTimersByTime(1199)
  expect([transition.isPending(), transition.isPending('/b'), transition.isPending('/a')]).toEqual([true, true, false])

  vi.advanceTimersByTime(1)
  expect(transition).toMatchObject({ active: false, target: null, startedAt: 0 })
  expect(platform.uni.hideLoading).toHaveBeenCalledOnce()
})
