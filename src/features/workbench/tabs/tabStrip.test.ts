// @vitest-environment jsdom
import { enableAutoUnmount, flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, it } from 'vitest'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import NextWorkbenchTabs from './NextWorkbenchTabs.vue'
import { closeChoices, overflowListHeight, placeTabMenu, rowOverflows } from './tabStrip'

// Unmounts the strips after each test, so that none of them lives on into the next.
enableAutoUnmount(afterEach)

/**
 * The third tab carries a tool preview, which the menu treats differently from the two others.
 */
const tabs: WorkspaceTab[] = [
  { id: 'a', kind: 'file', title: 'a.py' },
  { id: 'b', kind: 'factor', title: '动量' },
  { id: 'c', kind: 'file', title: 'SKILL.md', toolPreview: { path: 'SKILL.md', status: 'completed' } },
]

/**
 * Sends the events one after another without a pause and lets Vue update only after the last, so
 * they all fall within the echo time of a long press.
 */
async function gesture(strip: VueWrapper, index: number, ...events: string[]) {
  const tab = strip.findAll('[role="tab"]')[index].element
  for (const event of events) tab.dispatchEvent(new Event(event, { bubbles: true }))
  await flushPromises()
}

const enabledRows = (strip: VueWrapper) => strip.findAll('.tab-menu__row[aria-disabled="false"]').map(row => row.text())

// Each string joins the ids of one choice, in the order this tab, others, left, right, all. Tab a
// is the first, so its left choice is empty.
it.each([
  ['a', ['a', 'bc', '', 'bc', 'abc']],
  ['b', ['b', 'ac', 'a', 'c', 'abc']],
])('the menu of tab %s closes %j', (id, expected) => {
  expect(closeChoices(tabs, id).map(choice => choice.ids.join(''))).toEqual(expected)
})

// The limit is 400 - 26 for the overflow button + 1 of slack = 375, and only a wider row
// overflows.
it('overflows from 376 px in a strip of 400 px', () => {
  expect([375, 376].map(row => rowOverflows(400, row))).toEqual([false, true])
})

// The first list fits: 900 - 240 = 660 and 80 + 4 = 84. The second takes the assumed window of 390
// by 700: its right end is held at 382, which gives 142, and the list, capped at 360, moves up to
// 700 - 360 - 8 = 332. In the third both results would be negative, so the margin of 8 holds.
it.each([
  [{ right: 900, bottom: 80 }, { width: 1000, height: 800 }, 3, { left: 660, top: 84 }],
  [{ left: 78, width: 312, top: 500, height: 40 }, {}, 10, { left: 142, top: 332 }],
  [{ right: 100, bottom: 80 }, { width: 200, height: 100 }, 3, { left: 8, top: 8 }],
])('under the strip %j in the window %j the list of %i tabs stands at %j', (strip, size, count, expected) => {
  expect(placeTabMenu(strip, size, overflowListHeight(count))).toEqual(expected)
})

it('offers only the reference while tabs are being closed, and none for a preview', async () => {
  const strip = mount(NextWorkbenchTabs, {
    global: { plugins: [createPinia()] },
    props: { tabs, activeId: 'a', closing: true },
  })
  await gesture(strip, 0, 'contextmenu')
  expect(enabledRows(strip)).toEqual(['引用到对话'])

  await strip.setProps({ closing: false })
  await gesture(strip, 2, 'contextmenu')
  expect(enabledRows(strip)).toEqual(['关闭当前标签', '关闭其他标签', '关闭左侧标签', '关闭全部标签'])

  // Taking away the tab whose menu is open closes the menu, and bringing the tab back must not
  // open it again.
  await strip.setProps({ tabs: tabs.slice(0, 2) })
  await strip.setProps({ tabs })
  expect(strip.find('[role="menu"]').exists()).toBe(false)
})

it('takes a long press and the events that a browser adds to it as one gesture', async () => {
  const strip = mount(NextWorkbenchTabs, { global: { plugins: [createPinia()] }, props: { tabs, activeId: 'a' } })
  // If the echoes counted, the contextmenu event would toggle the menu shut again and the tap
  // would select the tab.
  await gesture(strip, 1, 'touchstart', 'longpress', 'contextmenu', 'touchend', 'tap')
  expect(strip.get('[role="menu"]').text()).toContain('动量')
  expect(strip.emitted('select')).toBeUndefined()

  // A new touch ends the quiet time, so a second long press on the same tab does toggle the menu,
  // this time shut.
  await gesture(strip, 1, 'touchstart', 'longpress', 'touchend')
  expect(strip.find('[role="menu"]').exists()).toBe(false)
})
