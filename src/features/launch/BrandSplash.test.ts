// @vitest-environment jsdom
import { usePlatform } from '@test/support/fakePlatform'
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useLaunchStore } from '@/stores/launch'
import BrandSplash from './BrandSplash.vue'

// The fake clock has to be in place before the launch starts, so that the start and the later
// steps are measured on the same clock.
beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  useLaunchStore().start()
})
afterEach(() => void vi.useRealTimers())

function showSplash(): number[] {
  const pieces = mount(BrandSplash, { props: { theme: 'light' } }).findAll<HTMLElement>('.brand-splash__piece')
  return pieces.map(piece => parseInt(piece.element.style.animationDelay))
}

// The first splash appears 400 ms into the launch and still gets the full delays. The second comes
// at 400 + 600 = 1000 ms and is shifted by all of it, so on the web 1300 becomes 300 and 0 becomes
// -1000.
it.each([
  ['web', [0, 1300, 1300, 1700, 2100]],
  ['weixin', [0, 1800, 1800, 2200, 2600]],
] as const)('plays from the start on %s, and a second splash continues the first', (kind, delays) => {
  usePlatform(kind)
  vi.advanceTimersByTime(400)
  expect(showSplash()).toEqual(delays)

  vi.advanceTimersByTime(600)
  expect(showSplash()).toEqual(delays.map(delay => delay - 1000))
})

// Mounting is what moves the state here: the second splash, mounted after the hand-off, completes
// the launch at once.
it('starts the hand-off timer, and ends the launch when it appears after the hand-off', () => {
  showSplash()
  vi.advanceTimersByTime(2600)
  expect(useLaunchStore().state).toBe('handoff')

  showSplash()
  expect(useLaunchStore().state).toBe('complete')
})
