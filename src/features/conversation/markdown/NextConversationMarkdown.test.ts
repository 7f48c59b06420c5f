// @vitest-environment jsdom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { platform, usePlatform } from '@test/support/fakePlatform'
import { longAnswer, stepsOf } from '@test/support/longAnswer'
import { firePage } from '@test/support/pageHooks'
import { GatewayApi } from '@/services/api/gatewayApi'
import { useNextStore } from '@/stores/next'
import MarkdownContent from './MarkdownContent.vue'
import NextConversationMarkdown from './NextConversationMarkdown.vue'
import InlineParts from './view/InlineParts.vue'

const converted = vi.hoisted(() => ({ characters: 0 }))
vi.mock('./view/HtmlView.vue', () => import('./view/HtmlView.h5.vue'))
vi.mock('./view/CodeBlock.vue', () => import('./view/CodeBlock.h5.vue'))
vi.mock('./view/ObjectTableRows.vue', () => import('./view/ObjectTableRows.h5.vue'))
vi.mock('./converter/markdownToHtml', async importOriginal => {
  const converter = await importOriginal<typeof import('./converter/markdownToHtml')>()
  const markdownToHtml: typeof converter.markdownToHtml = (text, theme) => {
    converted.characters += text.length
    return converter.markdownToHtml(text, theme)
  }
  return { ...converter, markdownToHtml }
})

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function show(content: string, streaming = false) {
  const pinia = createPinia()
  const view = mount(NextConversationMarkdown, { props: { content, streaming }, global: { plugins: [pinia] } })
  return Object.assign(view, { next: useNextStore(pinia) })
}

enableAutoUnmount(afterEach)
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('a streaming answer', () => {
  it('is drawn every 80 ms, not while the page is hidden, and at once when it ends or is replaced', async () => {
    const view = show('一', true)
    await view.setProps({ content: '一二' })
    await pass(79)
    await view.setProps({ content: '一二三' })
    expect(view.text()).toBe('一')
    await pass(1)
    expect(view.text()).toBe('一二三')
    expect(view.emitted('layout')).toHaveLength(1)

    firePage('hide')
    await view.setProps({ content: '一二三四' })
    await pass(500)
    expect(view.text()).toBe('一二三')
    firePage('show')
    await pass(0)
    expect(view.text()).toBe('一二三四')

    await view.setProps({ content: '另起[' })
    expect(view.text()).toBe('另起')
    await view.setProps({ streaming: false })
    expect(view.text()).toBe('另起[')
  })

  it('hands the converter at most 2.5 times its length', async () => {
    const answer = longAnswer(100_000)
    const view = show('', true)
    converted.characters = 0
    let content = ''
    for (const step of stepsOf(answer, 1250)) {
      vi.advanceTimersByTime(80)
      await view.setProps({ content: (content += step) })
    }
    await view.setProps({ streaming: false })
    expect(view.findAll('h2')).toHaveLength(answer.match(/^## /gm)!.length)
    expect(converted.characters / answer.length).toBeLessThanOrEqual(2.5)
  }, 60_000)
})

it('opens a reference from inside a table', async () => {
  const view = show('|a|\n|---|\n|[数据](./data "mirt-ref:directory")|')
  await view.get('[aria-label="打开 数据"]').trigger('tap')
  expect(view.emitted('open')).toEqual([[{ kind: 'directory', path: 'data', name: '数据' }]])
})

it('loads a workspace picture once while text arrives, again on request, and never from another conversation', async () => {
  const anImage = (data: string) => ({ type: 'image', data_url: `data:image/${data}` }) as never
  const preview = vi.spyOn(GatewayApi.workspace, 'preview').mockResolvedValueOnce(anImage('svg+xml;base64,AA'))
  const view = show('![](artifacts/a.png)', true)
  await view.setProps({ content: '![](artifacts/a.png) 如图' })
  await pass(80)
  expect(preview.mock.calls).toEqual([['artifacts/a.png', 0, 1]])
  expect(view.text()).toContain('图片无法加载，点击重试')

  let answerLate!: (reply: never) => void
  preview
    .mockReturnValueOnce(new Promise(resolve => (answerLate = resolve)))
    .mockResolvedValue(anImage('png;base64,NEW'))
  await view.get('[role="button"]').trigger('tap')
  expect(view.text()).toContain('正在加载图片…')
  view.next.sessionGeneration++
  await flushPromises()
  answerLate(anImage('png;base64,OLD'))
  await flushPromises()
  expect(view.get('[aria-label="a.png"] image').attributes('src')).toContain('NEW')
})

it('falls back from icon to favicon to globe, and copies a website link where it cannot be opened', async () => {
  usePlatform('weixin')
  const copy = vi.fn(({ success }) => success({}))
  platform.uni.setClipboardData = copy
  const view = show('[来源](https://a.cn/x)')
  await view.setProps({ websiteSources: [{ url: 'https://a.cn', site_icon_url: 'https://a.cn/i.png' }] })
  for (const icon of ['https://a.cn/i.png', 'https://a.cn/favicon.ico']) {
    await view.get(`[src="${icon}"]`).trigger('error')
  }
  expect(view.find('.next-website-link-globe').exists()).toBe(true)

  await view.get('[aria-label="打开网页 a.cn"]').trigger('tap')
  await flushPromises()
  expect(copy.mock.calls[0][0].data).toBe('https://a.cn/x')
  expect(view.text()).toBe('链接已复制')
})

it('reveals appended text in steps, and other text at once', async () => {
  const view = mount(MarkdownContent, { props: { content: '始' }, global: { plugins: [createPinia()] } })
  await view.setProps({ content: `始${'字'.repeat(30)}` })
  const lengths = [view.text().length]
  for (let step = 0; step < 2; step++) lengths.push(await pass(80).then(() => view.text().length))
  expect(lengths).toEqual([14, 27, 31])
  await view.setProps({ content: '另'.repeat(40) })
  expect(view.text()).toHaveLength(40)
})

it('draws only the last piece of a growing table or code block anew, and leaves them scrolled sideways', async () => {
  const head = '|代码|涨幅|\n|---|---:|\n'
  const rows = Array.from({ length: 70 }, (_unused, row) => `|${600_000 + row}|+1.${row}%|\n`)
  const lines = Array.from({ length: 250 }, (_unused, line) => `a_${line} = ${line}\n`)
  const nested = '1. 步骤\n   ```\n   甲\n'
  for (const [start, more, scroller, piece] of [
    [head + rows.slice(0, 69).join(''), rows[69], '.html-table', 'table'],
    ['```py\n' + lines.slice(0, 249).join(''), lines[249], 'pre', 'span'],
    [nested, '   乙\n', 'pre', 'li'],
  ]) {
    const view = show(start, true)
    const piecesBefore = view.findAll(piece).map(({ element }) => element)
    view.get(scroller).element.scrollLeft = 120
    await view.setProps({ content: start + more })
    await pass(80)
    expect(view.get(scroller).element.scrollLeft).toBe(120)
    const pieces = view.findAll(piece).map(({ element }) => element)
    expect(pieces.slice(0, -1)).toEqual(piecesBefore.slice(0, -1))
    expect(view.text().replace(/\s/g, '')).toContain(more.replace(/[\s|]/g, ''))
  }
})

it.each([
  ['table', `|a|b|\n|---|---|\n${'|**1**|2|\n'.repeat(40)}|[数据](./data)|2|`],
  ['list', `${'- **1**\n'.repeat(40)}- [数据](./data)`],
])('makes components only for the objects of a %s', (_kind, text) => {
  const view = show(text)
  expect(view.findAll('strong')).toHaveLength(40)
  expect(view.findAllComponents(InlineParts)).toHaveLength(1)
})
