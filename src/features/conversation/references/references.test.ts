// @vitest-environment jsdom
import { config, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, describe, expect, it, vi } from 'vitest'
import * as platformWindow from '@/platform/screen/window'
import { formatReferenceLink, type Reference } from '../model/referenceLinks'
import NextComposerReferenceChip from './NextComposerReferenceChip.vue'
import NextUserMessageContent from './NextUserMessageContent.vue'
import { readInputCaret } from './inputCaret'
import { insertReferenceToken } from './referenceToken'

const file: Reference = { kind: 'file', path: 'a.md', name: 'a.md' }
const link = formatReferenceLink(file)
const token = formatReferenceLink({ kind: 'directory', path: 'data', name: 'data' })

config.global.plugins = [createPinia()]
enableAutoUnmount(afterEach)
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it.each([
  [{ detail: { selectionStart: 1, selectionEnd: 2, cursor: 3 } }, 1, false],
  [{ detail: { selectionStart: 1, cursor: 9 } }, 4, true],
  [{ detail: { cursor: -1 }, target: { selectionStart: 3, selectionEnd: 3 } }, 3, true],
  [{ detail: 1 }, 2, true],
])('reads the caret of %j', (event, caret, selectionEmpty) => {
  expect(readInputCaret(event, '四个汉字', 2)).toEqual({ caret, selectionEmpty })
})

it.each([
  ['a caret near the start of a link', link, 2, 2, '', link],
  ['a caret in its middle', link, Math.ceil(link.length / 2), 0, link, ''],
  ['a range over half of it', `看${link}吧`, 0, 4, '', '吧'],
  ['a range that only touches it', `看${link}`, 0, 1, '', link],
  ['a caret after "!"', '好!', 2, 2, '好! ', ''],
  ['a caret after one backslash', '\\', 1, 1, '\\ ', ''],
  ['a caret after two', '\\\\', 2, 2, '\\\\', ''],
  ['a range beyond the text', 'abc', 5, 2, 'abc', ''],
])('inserts a token at %s', (_name, text, from, to, before, after) => {
  expect(insertReferenceToken(text, { from, to }, token)).toMatchObject({
    text: before + token + after,
    caret: (before + token).length,
    count: (before + after).includes(link) ? 2 : 1,
  })
})

it.each<[Reference, string]>([
  [{ kind: 'factor_tuning', id: '1', title: '因子调优' }, '因子调优 (1)'],
  [{ kind: 'strategy', id: '1', title: '轮动' }, '策略代码 · 轮动 (1)'],
  [{ kind: 'file', path: 'data/a.csv' }, 'a.csv (data/a.csv)'],
  [{ kind: 'directory', path: 'data/' }, 'data/ (data/)'],
])('names the chip of %j', (reference, tooltip) => {
  expect(mount(NextComposerReferenceChip, { props: { reference } }).get('.reference-chip').attributes('title')).toBe(
    tooltip,
  )
})

describe('a user message', () => {
  it('makes buttons of its own links only', async () => {
    const message = mount(NextUserMessageContent, { props: { content: `看${link}和[b](b.md) \`${link}\`` } })
    expect(message.text()).toBe(`看a.md和[b](b.md) \`${link}\``)
    await message.get('[aria-label="打开 a.md"]').trigger('tap')
    expect(message.emitted('open')).toEqual([[file]])
  })

  it('collapses when it is taller than five lines, and again after its text changed', async () => {
    vi.useFakeTimers()
    let textHeight = 200
    vi.spyOn(platformWindow, 'measureElement').mockImplementation(async id => ({
      height: id.endsWith('limit') ? 124 : textHeight,
    }))
    const message = mount(NextUserMessageContent, { props: { content: '长', collapsible: true } })
    const toggle = () => message.findAll('[aria-expanded]').map(button => button.attributes('aria-label'))
    await vi.advanceTimersByTimeAsync(64)
    await message.get('[aria-label="展开消息"]').trigger('tap')
    expect(toggle()).toEqual(['收起消息'])
    expect(message.emitted('layout')).toHaveLength(2)

    await message.setProps({ content: '也长' })
    await vi.advanceTimersByTimeAsync(64)
    expect(toggle()).toEqual(['展开消息'])

    textHeight = 124.4
    await message.setProps({ layoutWidth: 800 })
    await vi.advanceTimersByTimeAsync(64)
    expect(toggle()).toEqual([])
  })
})
