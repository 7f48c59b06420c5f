// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import AppSegmented from './AppSegmented.vue'
import { indexAfterKey } from './segments'

/**
 * Enabled tabs sit at 1 and 3, with a disabled one at the start and one between them, so Home and
 * the arrows have something to skip.
 */
const items = [
  { id: 'code', name: '代码', disabled: true },
  { id: 'result', name: '结果' },
  { id: 'tuning', name: '调优', disabled: true },
  { id: 'versions', name: '版本' },
]

it.each([
  [1, 'ArrowRight', 3],
  [3, 'ArrowRight', 1],
  [1, 'ArrowLeft', 3],
  [3, 'Home', 1],
  [1, 'End', 3],
  [1, 'ArrowDown', undefined],
])('from tab %i, %s leads to %s', (from, key, expected) => {
  expect(indexAfterKey(items, from, key)).toBe(expected)
})

it('keeps a tab stop when the selected tab is disabled, and reports enabled tabs only', async () => {
  const view = mount(AppSegmented, { props: { modelValue: 'code', items, label: '视图' } })
  const tabs = view.findAll('[role="tab"]')
  // The selected tab 0 is disabled, so the tab stop moves to the first enabled one.
  expect(tabs.map(tab => tab.attributes('tabindex'))).toEqual(['-1', '0', '-1', '-1'])

  await tabs[2].trigger('tap')
  await tabs[1].trigger('tap')
  // The arrow counts from the tab that received the key, as `modelValue` is still "code" here.
  await tabs[1].trigger('keydown', { key: 'ArrowRight' })
  expect(view.emitted('update:modelValue')).toEqual([['result'], ['versions']])

  await view.setProps({ modelValue: 'gone' })
  expect(view.find('[aria-selected="true"]').exists()).toBe(false)
})
