// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import SidebarEdge from './SidebarEdge.vue'
import { sizeForDrag, sizeForKey } from './sidebarResize'
import { useHistoryFlyout, type HistoryFlyout } from './useHistoryFlyout'

describe('resizing the sidebar', () => {
  // 160 is the last width that collapses. From 161 on, the width is held between 200 and the
  // maximum of 424.
  it.each([
    [160, 'collapsed'],
    [161, 200],
    [333, 333],
    [800, 424],
  ])('turns a drag to %i px into %s', (width, size) => {
    expect(sizeForDrag(width, 424)).toBe(size)
  })

  // An arrow moves by 20 px within the limits, so 210 stops at 200 and 410 at 424. Only a further
  // step left from 200 collapses. From the collapsed state either arrow opens at 200, and a key
  // without a meaning here gives null.
  it.each([
    ['ArrowLeft', 210, 200],
    ['ArrowLeft', 200, 'collapsed'],
    ['ArrowLeft', 'collapsed', 200],
    ['ArrowRight', 'collapsed', 200],
    ['ArrowRight', 300, 320],
    ['ArrowRight', 410, 424],
    ['Home', 300, 'collapsed'],
    ['End', 'collapsed', 424],
    ['ArrowUp', 300, null],
  ] as const)('turns %s on %s into %s', (key, size, expected) => {
    expect(sizeForKey(key, size, 424)).toBe(expected)
  })

  it('follows a finger from where it began, and ends the drag when the window turns narrow', async () => {
    const edge = mount(SidebarEdge, { props: { wide: true, size: 'collapsed', maximum: 480 } })
    const touch = (type: string, point: object) => edge.get('.edge').trigger(type, { touches: [point] })

    // No touch has started yet, so this move must request nothing.
    await touch('touchmove', { clientX: 500 })
    await touch('touchstart', { clientX: 70 })
    // The drag counts from the collapsed width of 64: 50 px further is 114, still collapsed, and
    // 200 px further is 264. The last move carries only `pageX`, which has to serve as well.
    await touch('touchmove', { clientX: 120 })
    await touch('touchmove', { pageX: 270 })
    expect(edge.emitted('request')).toEqual([['collapsed'], [264]])
    expect(edge.emitted('finish')).toBeUndefined()

    // No touchend comes, so the change of `wide` alone has to finish the drag.
    await edge.setProps({ wide: false })
    expect(edge.emitted('finish')).toHaveLength(1)
  })
})

describe('the history flyout', () => {
  afterEach(() => void vi.useRealTimers())

  // The composable needs a component's setup to run in, so an empty component hosts it. `mount`
  // runs setup synchronously, which is why `flyout` is set by the time it is opened.
  function openFlyout() {
    vi.useFakeTimers()
    const screen = reactive({ available: true, page: 'factors', menu: false })
    let flyout!: HistoryFlyout
    mount({
      render: () => null,
      setup() {
        flyout = useHistoryFlyout({
          isAvailable: () => screen.available,
          activePage: () => screen.page,
          isCovered: () => screen.menu,
        })
      },
    })
    flyout.open()
    return { flyout, screen }
  }

  it('closes 180 ms after the pointer left, unless it came back or a menu is shown', () => {
    const { flyout, screen } = openFlyout()
    flyout.closeSoon()
    vi.advanceTimersByTime(179)
    // Coming back 1 ms before the end cancels the closing for good, as the next 1000 ms show.
    flyout.open()
    vi.advanceTimersByTime(1000)
    // Leaving while the menu is shown does not close the flyout, nor does the menu's going. It
    // takes a new `closeSoon`, which gets its full 180 ms.
    screen.menu = true
    flyout.closeSoon()
    vi.advanceTimersByTime(1000)
    screen.menu = false
    flyout.closeSoon()
    vi.advanceTimersByTime(179)
    expect(flyout.isOpen.value).toBe(true)

    vi.advanceTimersByTime(1)
    expect(flyout.isOpen.value).toBe(false)
  })

  it('stays on the way to the chat, closes on the way out, and opens only from the rail', async () => {
    const { flyout, screen } = openFlyout()
    screen.page = 'chat'
    // The page is watched, so the change takes effect only after a tick.
    await nextTick()
    expect(flyout.isOpen.value).toBe(true)

    screen.page = 'market'
    await nextTick()
    // With the rail gone, `open` must do nothing.
    screen.available = false
    flyout.open()
    expect(flyout.isOpen.value).toBe(false)
  })
})
