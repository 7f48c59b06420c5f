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

function mountField(accepts = () => true) {
  usePlatform('weixin')
  vi.useFakeTimers()
  const keep = (modelValue: string) => void (accepts() && field.setProps({ modelValue }))
  const props = { modelValue: '', minHeight: 44, maxHeight: 180, 'onUpdate:modelValue': keep }
  const field = mount(MessageField, { props, global: { plugins: [createPinia()] } })
  const area = field.get('textarea')
  const lastWrite = () => area.attributes('data-write')
  async function tell(type: 'input' | 'confirm', value: string, write = lastWrite()) {
    const newest = lastWrite()
    area.element.dataset.write = write
    await area.trigger(type, { detail: { value } })
    area.element.dataset.write = newest
    await vi.advanceTimersByTimeAsync(100)
  }
  return { field, lastWrite, tell }
}

it.each([
  { case: 'a new text that begins with the same letter', sent: '1', told: ['1', '12'], text: '12' },
  { case: 'a key after words like those sent', sent: '看看盘', left: '看盘', told: ['看盘面'], text: '看盘面' },
  {
    case: 'a key before the write and one after',
    sent: '继续看',
    left: '看',
    late: ['继续看A'],
    told: ['看B'],
    text: '看AB',
  },
  { case: 'Backspace before the write', sent: '继续看', left: '看', late: ['继续'], text: '' },
  { case: 'a key and Backspace before the write', sent: '继续', late: ['继续看', '继续'], text: '' },
  { case: 'the same letter before and after the write', sent: '好', late: ['好a'], told: ['a', 'ap'], text: 'aap' },
  { case: 'a key before the write that only the element has had', sent: '继续', told: ['继续看', '盘'], text: '看盘' },
  { case: 'the word of an input method', sent: '好', late: ['好ji'], told: ['jixu', '继续'], text: '继续' },
  { case: 'its word without the letters', sent: '好', late: ['好ji\u2006xu'], told: ['继续'], text: '继续' },
  { case: 'its word of one character', sent: '继续', late: ['继续hao'], told: ['好'], text: '好' },
  {
    case: 'a key after a command picked at its first letter',
    sent: '/',
    left: '/plan ',
    told: ['/plan a'],
    text: '/plan a',
  },
  { case: 'the same words again', sent: '继续', pause: 400, told: ['继续看'], text: '继续看' },
])('keeps what is typed while a sent message leaves the field: $case', async history => {
  const { sent, left = '', pause = 0, late = [], told = [], text } = history
  const { field, lastWrite, tell } = mountField()
  await tell('input', sent)
  await vi.advanceTimersByTimeAsync(1000)
  const writeBefore = lastWrite()
  await field.setProps({ modelValue: left })
  await vi.advanceTimersByTimeAsync(pause)
  for (const value of late) await tell('input', value, writeBefore)
  for (const value of told) await tell('input', value)
  expect(field.props('modelValue')).toBe(text)
})

it('brings no sent message back when Enter is pressed again before the field is empty', async () => {
  const { field, lastWrite, tell } = mountField()
  for (const type of ['input', 'confirm'] as const) await tell(type, '买入')
  const writeBefore = lastWrite()
  await field.setProps({ modelValue: '' })
  await vi.advanceTimersByTimeAsync(0)
  await tell('confirm', '买入', writeBefore)
  // The element has the write a little before the phone's own field in it.
  await tell('confirm', '买入')
  expect(field.props('modelValue')).toBe('')
})

it.each(['lock a unlock wait lock', 'lock wait wait wait a unlock wait a'])(
  'keeps no refused key in the field: %s',
  async steps => {
    let isLocked = false
    const { field } = mountField(() => !isLocked)
    const area = field.get('textarea').element
    let [handed, shown] = ['', '']
    // The mini-program gets a text only when it is another one than the last.
    Object.defineProperty(area, 'value', { set: next => next === handed || (shown = handed = next) })

    await field.setProps({ modelValue: '不要银行' })
    for (const step of steps.split(' ')) {
      if (step === 'wait') await null
      else if (step.endsWith('lock')) void field.setProps({ disabled: (isLocked = step === 'lock') })
      else area.dispatchEvent(new CustomEvent('input', { detail: { value: (shown += step) } }))
    }
    await vi.advanceTimersByTimeAsync(2000)
    expect(shown).toBe(field.props('modelValue'))
  },
)
