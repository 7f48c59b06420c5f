// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { platform, usePlatform } from '@test/support/fakePlatform'
import { firePage } from '@test/support/pageHooks'
import type { ElementRect } from '@/platform/screen/window'
import { useMeasuredPanel } from './useMeasuredPanel'
import { usePageVisible } from './usePageVisible'
import { useWeappNavigationInset } from './useWeappNavigationInset'

/**
 * Runs a composable in the setup of a mounted component, because lifecycle hooks such as onMounted
 * can only register there. Setup runs synchronously, so the result is set by the time mount
 * returns.
 */
function inComponent<T>(use: () => T) {
  let result!: T
  const wrapper = mount(
    defineComponent(() => {
      result = use()
      return () => null
    }),
  )
  return { result, unmount: () => wrapper.unmount() }
}

// The window's size and the sidebar flag live as long as their modules, so their tests import them anew.
beforeEach(() => void vi.resetModules())

describe('useViewport', () => {
  it('follows the window through one subscription, and is wide from 760 px', async () => {
    const { useViewport } = await import('./useViewport')
    const { width, height, isWide } = useViewport()
    useViewport()
    expect(platform.uni.onWindowResize).toHaveBeenCalledOnce()

    platform.resizeWindow(759, 500)
    expect([width.value, height.value, isWide.value]).toEqual([759, 500, false])
    // A height of 0 is not taken over, so the known 500 stays, while 760 is the first width that
    // counts as wide.
    platform.resizeWindow(760, 0)
    expect([width.value, height.value, isWide.value]).toEqual([760, 500, true])
  })

  it('takes a missing side from the system information, and subscribes again after a failure', async () => {
    platform.uni.getWindowInfo.mockReturnValue({ ...platform.windowInfo, windowWidth: NaN, windowHeight: 600 })
    // Only the first attempt throws, which leaves isTracking false, so the second useViewport call
    // below subscribes anew.
    platform.uni.onWindowResize.mockImplementationOnce(() => {
      throw new Error('not ready')
    })
    const { useViewport } = await import('./useViewport')
    const { width, height } = useViewport()
    expect([width.value, height.value]).toEqual([390, 600])

    useViewport()
    platform.resizeWindow(1024)
    expect(width.value).toBe(1024)
  })
})

describe('useMeasuredPanel', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  function mountPanel() {
    // Queries stay unanswered until a test answers them by index, in the order they were sent, so
    // answers can also come late or out of order.
    const queries: ((rect: ElementRect) => void)[] = []
    const query = {
      in: () => query,
      select: () => query,
      boundingClientRect: (answer: (rect: ElementRect) => void) => ({ exec: () => queries.push(answer) }),
    }
    platform.uni.createSelectorQuery = () => query
    const isActive = ref(true)
    const rowCount = ref(0)
    const { result, unmount } = inComponent(() =>
      useMeasuredPanel({ active: () => isActive.value, layout: () => [rowCount.value > 0] }),
    )

    async function answer(index: number, rect: ElementRect) {
      queries[index](rect)
      await vi.advanceTimersByTimeAsync(0)
      return [result.width.value, result.height.value]
    }
    return { panel: result, queries, answer, isActive, rowCount, unmount }
  }

  it('asks four times for a layout change, and not for inputs that stayed', async () => {
    const { queries, rowCount } = mountPanel()
    await vi.advanceTimersByTimeAsync(100)
    // After 100 ms the queries of the next tick and of 64 ms are out; those of 180 and 360 ms
    // still wait.
    expect(queries).toHaveLength(2)
    // The layout value turns from false to true, which cancels the two waiting timers and starts a
    // new pass of four queries.
    rowCount.value = 1
    await vi.advanceTimersByTimeAsync(1000)
    expect(queries).toHaveLength(2 + 4)
    // From 1 to 2 rows the layout value stays true, so the watcher finds no changed item and does
    // not measure.
    rowCount.value = 2
    await vi.advanceTimersByTimeAsync(1000)
    expect(queries).toHaveLength(2 + 4)
    platform.resizeWindow(1024)
    await vi.advanceTimersByTimeAsync(1000)
    expect(queries).toHaveLength(2 + 4 + 4)
  })

  it('takes only usable answers to the latest query', async () => {
    const { answer } = mountPanel()
    await vi.advanceTimersByTimeAsync(64)
    expect(await answer(1, { width: 300, height: 200 })).toEqual([300, 200])
    // Query 1 was sent later, so this late answer to query 0 is dropped.
    expect(await answer(0, { width: 1, height: 1 })).toEqual([300, 200])
    await vi.advanceTimersByTimeAsync(116)
    // 64 + 116 = 180 ms, when query 2 goes out. A height of 0 marks a collapsed element, so its
    // width of 310 is refused too.
    expect(await answer(2, { width: 310, height: 0 })).toEqual([300, 200])
    await vi.advanceTimersByTimeAsync(180)
    // A height that is missing, unlike one of 0, does not spoil the answer: the width is taken and
    // the old height stays.
    expect(await answer(3, { width: 320 })).toEqual([320, 200])
  })

  it('is 0 while inactive, and stops for good when unmounted', async () => {
    const { panel, queries, answer, isActive, unmount } = mountPanel()
    await vi.advanceTimersByTimeAsync(0)
    await answer(0, { width: 300, height: 200 })
    isActive.value = false
    await nextTick()
    expect([panel.width.value, panel.height.value]).toEqual([0, 0])

    isActive.value = true
    await vi.advanceTimersByTimeAsync(0)
    // Unmounting makes query 1, already on its way, outdated and clears the timers, so its answer
    // changes nothing and no third query follows.
    unmount()
    expect(await answer(1, { width: 300, height: 200 })).toEqual([0, 0])
    await vi.advanceTimersByTimeAsync(1000)
    expect(queries).toHaveLength(2)
  })
})

// Mounting tells the first true; the first "show" and the second "hide" change nothing, and
// unmounting tells the last false.
it('usePageVisible tells each change once', () => {
  const changes: boolean[] = []
  const { unmount } = inComponent(() => usePageVisible(isVisible => changes.push(isVisible)))
  for (const hook of ['show', 'hide', 'hide', 'show'] as const) firePage(hook)
  unmount()
  expect(changes).toEqual([true, false, true, false])
})

it('components that come and go share one page hook, and only those still there hear it', async () => {
  const heard: string[] = []
  const names = ref(['first', 'second'])
  const Listening = defineComponent(
    (props: { name: string }) => {
      usePageVisible(isVisible => heard.push(`${props.name} ${isVisible}`))
      return () => null
    },
    { props: ['name'] },
  )
  mount(defineComponent(() => () => names.value.map(name => h(Listening, { key: name, name }))))
  // The key keeps the instance of "second", while "first" is unmounted and "third" joins the
  // listeners of the same page.
  names.value = ['second', 'third']
  await nextTick()

  heard.length = 0
  expect(firePage('hide')).toHaveLength(1)
  expect(heard).toEqual(['second false', 'third false'])
})

describe('useSidebarCollapsed', () => {
  // Only the string "1" reads as collapsed. The number 1 and "true" read as expanded, so a toggle
  // stores "1" for them.
  it.each([
    ['1', true, '0'],
    [1, false, '1'],
    ['true', false, '1'],
  ])('reads %j as %s and stores a toggle as %j', async (stored, collapsed, toggled) => {
    platform.storage.set('mirt.sidebar_collapsed', stored)
    const flag = (await import('./useSidebarCollapsed')).useSidebarCollapsed()
    expect(flag.value).toBe(collapsed)
    flag.value = !collapsed
    await nextTick()
    expect(platform.storage.get('mirt.sidebar_collapsed')).toBe(toggled)
  })
})

describe('useWeappNavigationInset', () => {
  // The inset is the larger of status bar + 44 and the button's bottom, rounded up and at least
  // 66. So 20 + 44 = 64 becomes 66, 48 + 44 = 92 beats 88, and -5 counts as 0, which lets 80.2 win
  // and become 81.
  it.each([
    [20, 56, '66px'],
    [48, 88, '92px'],
    [-5, 80.2, '81px'],
  ])('is for a status bar of %s and a button down to %s: %s', (statusBarHeight, bottom, inset) => {
    usePlatform('weixin')
    const { result } = inComponent(useWeappNavigationInset)
    // These values are set after mounting, so the expected inset can only come from the refresh on
    // "show".
    platform.windowInfo.statusBarHeight = statusBarHeight
    platform.uni.getMenuButtonBoundingClientRect = () => ({ bottom })
    firePage('show')
    expect(result.value).toEqual({ '--weapp-navigation-inset': inset })
  })

  it('is nothing outside the mini-program', () => {
    expect(inComponent(useWeappNavigationInset).result.value).toBeUndefined()
  })
})
