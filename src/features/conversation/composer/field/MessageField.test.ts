// @vitest-environment jsdom
// The form for the mini-program and the native app, whose own way to the caret is tried in test/native.
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { usePlatform } from '@test/support/fakePlatform'
import MessageField from './MessageField.vue'

it('keeps the focus that it gave up to place the caret, however late the platform tells of it', async () => {
  usePlatform('weixin')
  vi.useFakeTimers()
  const props = { modelValue: '看走势', minHeight: 44, maxHeight: 180 }
  const field = mount(MessageField, { props, global: { plugins: [createPinia()] } })
  const area = field.get('textarea')
  const focusAndCaret = () => ['focus', 'cursor'].map(name => Reflect.get(area.element, name) ?? area.attributes(name))

  await area.trigger('focus')
  await field.vm.placeCaret(1)
  await area.trigger('blur')
  await vi.advanceTimersByTimeAsync(700)
  expect(focusAndCaret()).toEqual([true, '1'])

  await area.trigger('focus')
  await area.trigger('blur')
  await vi.advanceTimersByTimeAsync(700)
  expect(field.emitted<[object]>('state')?.pop()).toMatchObject([{ focused: false }])
})

function mountField() {
  usePlatform('weixin')
  vi.useFakeTimers()
  const keep = (modelValue: string) => void field.setProps({ modelValue })
  const props = { modelValue: '', minHeight: 44, maxHeight: 180, 'onUpdate:modelValue': keep }
  const field = mount(MessageField, { props, global: { plugins: [createPinia()] } })
  async function tell(type: 'input' | 'confirm', value: string) {
    await field.get('textarea').trigger(type, { detail: { value } })
    await vi.advanceTimersByTimeAsync(100)
  }
  return { field, tell }
}

it.each([
  { case: 'a new text that begins with the same letter', before: '1', left: '', told: ['1', '12'], text: '12' },
  { case: 'a key after words like those sent', before: '看看盘', left: '看盘', told: ['看盘面'], text: '看盘面' },
  { case: 'keys before and between two writes', before: '继续看', left: '看', told: ['继续看A', '看B'], text: '看AB' },
  { case: 'Backspace before the write', before: '继续看', left: '看', told: ['继续'], text: '' },
  { case: 'a key and Backspace before the write', before: '继续', left: '', told: ['继续看', '继续'], text: '' },
  { case: 'a key before a late write', before: '买入一千股', left: '', lag: 400, told: ['买入一千股吗'], text: '吗' },
  { case: 'Backspace too', before: '买入一千股', left: '', lag: 400, told: ['买入一千股吗', '买入一千股'], text: '' },
  { case: 'the same letter before and after the write', before: '好', left: '', told: ['好a', 'a', 'ap'], text: 'aap' },
  { case: 'the word of an input method', before: '好', left: '', told: ['好ji', 'jixu', '继续'], text: '继续' },
  { case: 'its word without the letters', before: '好', left: '', told: ['好ji\u2006xu', '继续'], text: '继续' },
  { case: 'the same words again', before: '继续', left: '', lag: 400, told: ['继续看'], text: '继续看' },
])('keeps what is typed while a sent message leaves the field: $case', async ({ before, left, lag, told, text }) => {
  const { field, tell } = mountField()
  await tell('input', before)
  await vi.advanceTimersByTimeAsync(1000)
  await field.setProps({ modelValue: left })
  await vi.advanceTimersByTimeAsync(lag ?? 0)
  for (const value of told) await tell('input', value)
  expect(field.props('modelValue')).toBe(text)
})

it('brings no sent message back when Enter is pressed again before the field is empty', async () => {
  const { field, tell } = mountField()
  for (const type of ['input', 'confirm'] as const) await tell(type, '买入')
  await field.setProps({ modelValue: '' })
  await tell('confirm', '买入')
  expect(field.props('modelValue')).toBe('')
})
