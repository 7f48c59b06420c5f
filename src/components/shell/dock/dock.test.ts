// @vitest-environment jsdom
import { platform } from '@test/support/fakePlatform'
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { dockRange, restingTop } from './dockGeometry'
import NextWorkspaceDock from './NextWorkspaceDock.vue'

const STORAGE_KEY = 'mirt.chat.dock-top-ratio'
/**
 * Each case is spread over this record one level deep, so an `edges` or `layer` in a case replaces
 * the whole one here.
 */
const phone = { windowHeight: 844, layer: { top: 50, height: 794 }, edges: {} }

describe('where the dock stands', () => {
  // On the plain phone the layer has 844 - 50 = 794 px, less 46 for the button: 748. The maximum
  // is 748 - 256 = 492, and the minimum is 56 - 50 = 6, raised to 8. With the notch the minimum is
  // 59 + 12 - 50 = 21, and 33.5 rounds up to 34, which gives 458.
  it.each([
    ['a phone', {}, 8, 492],
    ['a notch and a home bar', { edges: { safeTop: 59, safeBottom: 33.5 } }, 21, 458],
    ['a status bar only', { edges: { statusBarHeight: 59 } }, 21, 492],
    ['insets that cannot be', { edges: { safeTop: 422, safeBottom: 161 } }, 8, 492],
    ['an inset above a fifth of the screen', { edges: { safeBottom: 121, screenHeight: 600 } }, 8, 492],
    ['a layer that reaches below the window', { layer: { top: 50, height: 2000 } }, 8, 492],
    ['a short layer', { layer: { top: 50, height: 200 } }, 8, 8],
    ['nothing measured', { windowHeight: 0, layer: { top: 0, height: 0 } }, 56, 365],
  ])('has a range on %s', (_name, change, minimum, maximum) => {
    expect(dockRange({ ...phone, ...change })).toEqual({ minimum, maximum })
  })

  // Without a ratio the button's centre lies at 45 % of the window: 379.8 - 23 - 50 = 306.8. A 640
  // px window counts as compact, so the ratio 0 is ignored and half the height is used: 320 - 23 -
  // 50 = 247.
  it.each([
    [844, null, 306.8],
    [844, 0, 8],
    [844, 1, 492],
    [640, 0, 247],
  ])('in a window of %i px with the ratio %s rests at %d', (windowHeight, ratio, top) => {
    expect(restingTop({ ...phone, windowHeight }, ratio)).toBeCloseTo(top)
  })
})

describe('the floating button', () => {
  enableAutoUnmount(afterEach)
  afterEach(() => void vi.useRealTimers())

  function mountDock() {
    const dock = mount(NextWorkspaceDock, { props: { visible: true, open: false, label: '打开工作区' } })
    async function touch(from: number, ...moves: number[]) {
      await dock.get('.dock').trigger('touchstart', { touches: [{ clientY: from }] })
      for (const clientY of moves) await dock.get('.dock').trigger('touchmove', { touches: [{ clientY }] })
      await dock.get('.dock').trigger('touchend')
    }
    const tap = () => dock.get('.dock__button').trigger('tap')
    const top = () => parseFloat(dock.get<HTMLElement>('.dock').element.style.top)
    return { dock, touch, tap, top }
  }

  // The number 7 is clamped to the ratio 1, the maximum of 844 - 46 - 256 = 542. The text '0.5' is
  // not a number, so the button rests as if nothing was saved.
  it.each([
    [7, 542],
    ['0.5', 356.8],
  ])('starts from the stored value %j at %d', (stored, expected) => {
    platform.storage.set(STORAGE_KEY, stored)
    expect(mountDock().top()).toBeCloseTo(expected)
  })

  it('tells a tap from a drag, and swallows only the click that follows a drag', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const { dock, touch, tap, top } = mountDock()
    // A move of 5 px stays under the threshold of 6, so nothing is saved and the tap counts.
    await touch(400, 405)
    await tap()
    expect(dock.emitted('toggle')).toHaveLength(1)
    expect(platform.storage.has(STORAGE_KEY)).toBe(false)

    // 406 starts the drag, and coming back to 402 does not undo it. The button ends 2 px below
    // 356.8, and (358.8 - 56) / 486 is saved as 0.623.
    await touch(400, 406, 402)
    await tap()
    expect(top()).toBeCloseTo(358.8)
    expect(dock.emitted('toggle')).toHaveLength(1)
    expect(platform.storage.get(STORAGE_KEY)).toBe(0.623)

    // The drag ends far above the range, which saves the ratio 0. After 500 ms without a click,
    // the next tap is a real one again.
    await touch(400, -900)
    vi.advanceTimersByTime(500)
    await tap()
    expect(dock.emitted('toggle')).toHaveLength(2)

    // Hiding drops the dragged place, so the 56 seen here comes from the saved ratio.
    await dock.setProps({ visible: false })
    await dock.setProps({ visible: true })
    await flushPromises()
    expect(top()).toBe(56)
  })

  it('leaves the draft and the send button alone while the keyboard is up', async () => {
    let report!: (event: { height: number }) => void
    platform.uni.onKeyboardHeightChange = (listener: typeof report) => (report = listener)
    const { dock } = mountDock()
    const isShownAt = async (height: number) => {
      report({ height })
      await flushPromises()
      return dock.find('.dock').exists()
    }
    expect([await isShownAt(336), await isShownAt(0)]).toEqual([false, true])
  })
})
