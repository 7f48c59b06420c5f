// @vitest-environment jsdom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HostedMenuRequest } from '@/components/menu/hostedMenu'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { NextWorkbenchNavigatorProps } from '../contracts'
import NextWorkbenchNavigator from './NextWorkbenchNavigator.vue'

// These rules are about timing, so the clock and the gateway's calls are stand-ins. The rest is in test/web.
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
/**
 * `fields` is spread last so that a test can override a default as well as add to it.
 */
const anItem = (id: string, fields = {}) => ({ id, title: id, description: '', market: 'stock', ...fields })
const aPage = (items: ReturnType<typeof anItem>[], next_cursor: string | null = null) => ({ items, next_cursor })
/**
 * The vertical position is fixed, so only sideways movement can be simulated.
 */
const fingerAt = (clientX: number) => ({ touches: [{ clientX, clientY: 50 }] })

async function showLibrary(props: Partial<NextWorkbenchNavigatorProps> = {}, page = aPage([anItem('a')], 'c1')) {
  // Installed before mounting, since the pane reads as soon as it is shown. This page stays the
  // standing answer once a test's one-time answers are used up.
  const list = vi.spyOn(GatewayApi.factors, 'list').mockResolvedValue(page)
  const pane = mount(NextWorkbenchNavigator, {
    props: { kind: 'factor', active: true, scope: '1001:a', ...props },
    global: { plugins: [createPinia()] },
  })
  await pass()
  async function tap(name: string) {
    const buttons = pane.findAll('[role="button"]')
    // Matches the whole text or label, and a button that isn't there makes the test throw instead
    // of passing silently.
    await buttons.find(button => [button.text(), button.attributes('aria-label')].includes(name))!.trigger('tap')
    await pass()
  }
  const type = (value: string) =>
    pane.get('input').element.dispatchEvent(new CustomEvent('input', { detail: { value } }))
  const titles = () => pane.findAll('.library-row__text').map(row => row.element.firstElementChild?.textContent)
  return { list, pane, tap, type, titles }
}

enableAutoUnmount(afterEach)
beforeEach(() => {
  // Only these three are faked; promises and Vue's own flushing keep running normally. The
  // returned function is run by Vitest after each test.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  return () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  }
})

it('retries a failed page, merges it by id and ends at a repeated cursor', async () => {
  const { list, pane, tap, titles } = await showLibrary()
  // One page covers three rules: `a` comes again with a new title, `c` is deleted, and the cursor
  // repeats the one just used.
  const second = aPage([anItem('b'), anItem('a', { title: 'new' }), anItem('c', { deleted_at: '2026' })], 'c1')
  list.mockRejectedValueOnce(new Error('网络不可用')).mockResolvedValueOnce(second)
  await pane.get('scroll-view').trigger('scrolltolower')
  await pass()
  expect(titles()).toEqual(['a'])
  await tap('网络不可用 · 重试')
  // The retry repeats the failed page with its cursor `c1` instead of starting over at the first
  // page.
  expect(list.mock.calls.map(([options]) => options?.cursor)).toEqual([undefined, 'c1', 'c1'])
  // The newer `a` takes the place of the old one, `b` is appended and the deleted `c` is left out.
  expect(titles()).toEqual(['new', 'b'])
  expect(pane.text()).not.toContain('加载更多')
})

it('searches once the typing rests, and never passes the old rows off as the result', async () => {
  const { list, pane, tap, type, titles } = await showLibrary()
  list.mockRejectedValueOnce(new Error('网络不可用')).mockResolvedValueOnce(aPage([]))
  await tap('搜索因子库')
  for (const text of ['a', 'ab', 'abc ']) {
    type(text)
    // Each key restarts the 250 ms pause, so 249 ms after the last one the only read is still the
    // one from mounting.
    await pass(249)
  }
  expect([titles(), pane.get('[role="status"]').text(), list.mock.calls.length]).toEqual([[], '正在搜索…', 1])
  await pass(1)
  // The trailing space is trimmed. The matcher ignores keys that are undefined, so the absent
  // cursor needs no mention.
  expect(list).toHaveBeenLastCalledWith({ query: 'abc', limit: 30, market: 'all' })
  expect(pane.get('scroll-view').text()).toBe('网络不可用 · 重试')

  await tap('网络不可用 · 重试')
  expect(pane.get('scroll-view').text()).toBe('没有匹配的因子')
  // Closing the search drops the filter, which waits out the typing pause again and then gets the
  // standing page with `a`.
  await tap('关闭搜索因子库')
  await pass(250)
  expect(titles()).toEqual(['a'])
})

it('reads on each return but not on unfolding, and drops the answer for an earlier scope', async () => {
  const { list, pane, tap, titles } = await showLibrary()
  await tap('折叠因子库')
  await tap('展开因子库')
  expect([pane.emitted('collapse'), list.mock.calls.length]).toEqual([[[true], [false]], 1])

  // The 100 ms start here, when the promise is built, not when the pane reads.
  list.mockReturnValueOnce(new Promise(resolve => setTimeout(resolve, 100, aPage([anItem('late')]))))
  await pane.setProps({ active: false })
  await pane.setProps({ active: true })
  // The old rows stay visible while the second read is under way.
  expect([titles(), list.mock.calls.length]).toEqual([['a'], 2])
  // Changing the scope while inactive clears the rows without a new read, so anything that showed
  // up afterwards could only be the late answer.
  await pane.setProps({ scope: '1002:', active: false })
  await pass(100)
  expect([titles(), list.mock.calls.length]).toEqual([[], 2])
})

it('draws the curve of the last successful run from a width of 224 px', async () => {
  const latest_successful_run = { performance_preview: { curve: [1, 1.2] } }
  // `b` has no successful run and so gets no curve; the version count of -1 is shown as a dash.
  const items = [anItem('a', { latest_successful_run, analysis_count: 3, version_count: -1 }), anItem('b')]
  const { pane } = await showLibrary({ paneWidth: 223 }, aPage(items))
  const curves = () => pane.findAll('[role="img"]').map(curve => curve.attributes('aria-label'))
  expect([curves(), pane.get('.library-row__facts').text()]).toEqual([[], '股票 · 3 次分析 · — 个版本'])
  await pane.setProps({ paneWidth: 224 })
  expect(curves()).toEqual(['a最近成功分析收益曲线'])
})

it('offers the reference after a resting finger only, and takes no choice from another menu', async () => {
  const { pane, tap } = await showLibrary({ menuHosted: true })
  const row = pane.get('.library-row')
  await row.trigger('touchstart', fingerAt(20))
  // Moving 11 px turns the hold into a scroll, so the full two seconds pass without a menu.
  await row.trigger('touchmove', fingerAt(31))
  await pass(2_000)
  await row.trigger('touchstart', fingerAt(20))
  // The browser's own context menu event during a touch must not open the menu ahead of the hold.
  await row.get('[role="button"]').trigger('contextmenu')
  await pass(1_999)
  expect(pane.emitted('menu')).toBeUndefined()

  // However long the finger rests after the menu opens, the tap that follows its release is
  // swallowed, so `open` stays undefined below.
  await pass(5_000)
  await row.trigger('touchend')
  await tap('打开因子 a')
  const [[menu]] = pane.emitted<[HostedMenuRequest]>('menu')!
  // A choice counts only with the current menu's id and the key `reference`; both calls here miss
  // one of the two.
  pane.vm.selectHostedMenu('stale', 'reference')
  pane.vm.selectHostedMenu(menu.id, 'delete')
  expect([menu.point, pane.emitted('open'), pane.emitted('reference')]).toEqual([
    { x: 20, y: 50 },
    undefined,
    undefined,
  ])

  pane.vm.selectHostedMenu(menu.id, 'reference')
  // Only one tap is swallowed per long press, so this second one opens the item.
  await tap('打开因子 a')
  expect(pane.emitted()).toMatchObject({ menu: [[menu], [null]], reference: [[anItem('a')]], open: [[anItem('a')]] })
})

// With no host the pane shows the choice in its own markup, emits no `menu` event and removes the
// choice once it is taken.
it('draws the offer itself without a host', async () => {
  const { pane, tap } = await showLibrary()
  await pane.get('.library-row').trigger('touchstart', fingerAt(20))
  await pass(2_000)
  await tap('引用到对话')
  expect([pane.emitted('reference'), pane.emitted('menu')]).toEqual([[[anItem('a')]], undefined])
  expect(pane.text()).not.toContain('引用到对话')
})
