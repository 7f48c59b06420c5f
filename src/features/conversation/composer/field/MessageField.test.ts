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

it('takes what is typed right after a sent message for a new one, also when it begins with the same letter', async () => {
  usePlatform('weixin')
  vi.useFakeTimers()
  const props = { modelValue: '', minHeight: 44, maxHeight: 180 }
  const field = mount(MessageField, { props, global: { plugins: [createPinia()] } })
  async function type(value: string) {
    await field.get('textarea').trigger('input', { detail: { value } })
    await field.setProps({ modelValue: field.emitted<[string]>('update:modelValue')!.pop()![0] })
    await vi.advanceTimersByTimeAsync(100)
  }

  await type('1')
  await field.setProps({ modelValue: '' })
  await type('1')
  await type('12')
  expect(field.props('modelValue')).toBe('12')
})
