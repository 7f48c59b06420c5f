// @vitest-environment jsdom
// The form for the mini-program and the native app.
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { platform, usePlatform } from '@test/support/fakePlatform'
import ThreadScroller from './ThreadScroller.vue'

enableAutoUnmount(afterEach)
afterEach(() => void vi.useRealTimers())

it('shows the end again that lies behind the composer once the mini-program’s keyboard is up', async () => {
  usePlatform('weixin')
  vi.useFakeTimers()
  // The end at 700 fits both areas at first. Once the thread shrinks to 380 it is outside the
  // thread but still inside the window of 844, so an observer that names only the window would go
  // on reporting it visible.
  const [windowHeight, endOfThread] = [844, 700]
  let threadHeight = 700
  let reportTail = () => {}
  // WeChat hides nothing but what lies outside the areas that were named to it.
  platform.uni.createIntersectionObserver = () => {
    // Functions, not numbers, so that each report reads the thread's height at that moment.
    const areas: (() => number)[] = []
    const observer = {
      relativeTo: () => (areas.push(() => threadHeight), observer),
      relativeToViewport: () => (areas.push(() => windowHeight), observer),
      observe(_id: string, report: (result: object) => void) {
        reportTail = () => report({ intersectionRatio: areas.every(height => endOfThread <= height()) ? 1 : 0 })
      },
      disconnect() {},
    }
    return observer
  }

  const scroller = mount(ThreadScroller, { props: { following: true } })
  const target = () => scroller.get('scroll-view').attributes('scroll-into-view')
  // Lets the scrolling that follows mounting settle, so the target noted next is a stable one.
  await vi.advanceTimersByTimeAsync(1000)
  const targetBefore = target()
  threadHeight = 380
  reportTail()
  await vi.advanceTimersByTimeAsync(100)
  // Only the change counts: a scroll view acts on `scroll-into-view` when its value changes, so
  // repeating the old target would not move it.
  expect(target()).not.toBe(targetBefore)
})
