// @vitest-environment jsdom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { SkillSearchResult } from '@/services/api/records/search'
import NextReferenceSuggestions from './NextReferenceSuggestions.vue'
import { detectReferenceTrigger } from './referenceTrigger'
import { suggestionGroups } from './suggestionRows'

/** "|" marks the caret; without one it is at the end. */
function triggerIn(marked: string) {
  const text = marked.replace('|', '')
  const caret = marked.includes('|') ? marked.indexOf('|') : text.length
  return detectReferenceTrigger(text, { caret, focused: true, composing: false, selectionEmpty: true })
}

it.each([
  ['@', 'mention '],
  ['看看@行情', 'mention 行情'],
  ['@数据/行', 'mention 数据/行'],
  ['@行| 情', 'mention 行'],
  ['/com', 'command com'],
  ['/com| x', 'slash com'],
  ['用，/选股', 'slash 选股'],
  ['👍/选股', 'slash 选股'],
  ['a@b.cn /x', 'slash x'],
])('finds the trigger in "%s"', (text, found) => {
  const trigger = triggerIn(text)!
  expect(`${trigger.leadingSlashToken ? 'command' : trigger.kind} ${trigger.query}`).toBe(found)
})

it.each([
  'a@b',
  '@行　情',
  '|@',
  '涨/跌',
  '1/2',
  'é/',
  'HTTP:/',
  '看 ./a',
  '(../a',
  '，~/a',
  'C:/a',
  '/a|/b',
  '//',
  '/a b',
])('finds none in "%s"', text => expect(triggerIn(text)).toBeNull())

it('makes rows only of hits that can be linked', () => {
  // No commands are passed, so the rows can come only from the hits.
  const rowsOf = (text: string, hits: Record<string, unknown>[]) =>
    suggestionGroups(triggerIn(text)!, hits, []).flatMap(({ rows }) => rows.map(row => `${row.title}: ${row.detail}`))

  // "../x" and the strategy without a title do become rows at first, but give no link and are
  // dropped. "unsupported" and "constructor" match no row shape. "paused" has no label and is
  // shown raw.
  expect(
    rowsOf('@', [
      { path: 'a/b.csv', name: 'b.csv', type: 'file' },
      { path: 'a/link', name: 'link', type: 'unsupported' },
      { path: '../x', name: 'x', type: 'file' },
      { kind: 'factor_tuning', id: 't1', title: '调参', market: 'future', status: 'paused' },
      { kind: 'constructor', id: 'c1', title: '别的' },
      { kind: 'strategy', id: 's1', title: '' },
    ]),
  ).toEqual(['b.csv: a/b.csv', '调参: 调优批次 · 期货 · paused'])
  // The official skill comes first although it was found second, because the groups set the order.
  // The personal one is titled by its folder "我的", not by its name "别名", and "shared_skill"
  // belongs to no group.
  expect(
    rowsOf('/x', [
      { source: 'personal_skill', path: 'Skills/CustomSkills/我的/SKILL.md', name: '别名', description: '自用' },
      { source: 'official_skill', path: 'Skills/MirtSkills/a/SKILL.md', name: '官方', description: '内置' },
      { source: 'shared_skill', path: 'Skills/MirtSkills/b/SKILL.md', name: '其他' },
    ]),
  ).toEqual(['官方: 内置', '我的: 自用'])
})

describe('the menu', () => {
  const aCommand = (name: string, disabled = false) => ({ name, label: name, description: '', icon: 'add', disabled })
  const skills = (...names: string[]): SkillSearchResult => ({
    items: names.map(name => ({
      source: 'official_skill',
      path: `Skills/MirtSkills/${name}/SKILL.md`,
      name,
      description: '',
    })),
    truncated: false,
  })
  // As long as the search delay, so a waiting search is sent. The async form also lets settled
  // promises run their callbacks.
  const pause = () => vi.advanceTimersByTimeAsync(200)

  // `type` moves the caret to the end along with the text. `press` returns what the menu's key
  // handler returns: true if it used the key.
  function open(text: string) {
    const commands = [aCommand('/clone', true), aCommand('/new')]
    const menu = mount(NextReferenceSuggestions, {
      props: { text, caret: text.length, focused: true, enabled: true, commands, sendSkillOnEnter: true },
      global: { plugins: [createPinia()] },
    })
    const type = (typed: string) => menu.setProps({ text: typed, caret: typed.length })
    return { menu, type, press: (key: string) => menu.vm.onKeyDown({ key }) }
  }

  enableAutoUnmount(afterEach)
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })

  it('searches once for each pause and drops the reply to an older text', async () => {
    let answerFirst!: (reply: SkillSearchResult) => void
    const search = vi.spyOn(GatewayApi.workspace, 'searchSkills').mockResolvedValue(skills('新'))
    // Only the first call gets this pending promise, later ones resolve with "新". The reply for
    // "x" can thus be held back until "xyz" has been answered.
    search.mockReturnValueOnce(new Promise(resolve => (answerFirst = resolve)))
    const { menu, type, press } = open('/x')
    await pause()
    await type('/xy')
    await type('/xyz')
    await pause()
    answerFirst(skills('旧'))
    await pause()

    // "xy" was never asked for, since "/xyz" replaced it before the delay ran out.
    expect(search.mock.calls).toEqual([['x'], ['xyz']])
    press('Enter')
    // The label "新" shows that the late "旧" did not replace the newer hits; `to` is 4, the length
    // of "/xyz".
    expect(menu.emitted('replace')).toMatchObject([[{ from: 0, to: 4, label: '新', sourceText: '/xyz', send: true }]])
  })

  it('keeps Enter until a leading word has found nothing, or Escape has closed it', async () => {
    vi.spyOn(GatewayApi.workspace, 'searchSkills').mockResolvedValue(skills())
    const { type, press } = open('/zz')
    // The search is still waiting, so the menu holds Enter; after the empty reply it lets both
    // Enter and Tab through.
    expect(press('Enter')).toBe(true)
    await pause()
    expect([press('Enter'), press('Tab')]).toEqual([false, false])

    // Here the slash is not leading, and Enter stays held even after an empty reply. Escape
    // releases it, until the next edit makes a new trigger.
    await type('看 /tm')
    await pause()
    expect(['Enter', 'Escape', 'Enter'].map(press)).toEqual([true, true, false])
    await type('看 /tmp')
    expect(press('Enter')).toBe(true)
  })

  it('wraps around its rows and never hands over a disabled command', () => {
    const { menu, press } = open('/')
    // Enter meets the disabled "/clone" and is used up without an event. ArrowUp wraps from the
    // first row to the last, "/new", which Tab then completes, so exactly one command is emitted.
    expect(['Enter', 'ArrowUp', 'Tab'].map(press)).toEqual([true, true, true])
    expect(menu.emitted('command')).toMatchObject([[{ command: { name: '/new' }, mode: 'complete' }]])
  })

  it('takes the press of a screen reader, which presses the option itself', async () => {
    const { menu } = open('/')
    // Index 1 is "/new"; the disabled "/clone" stands before it.
    await menu.findAll('[role="option"]')[1].trigger('tap')
    expect(menu.emitted('command')).toMatchObject([[{ command: { name: '/new' } }]])
  })

  it('shows what one source found beside the failure of the other', async () => {
    // A string is not a record, so this source counts as failed although its promise resolves.
    vi.spyOn(GatewayApi.workspace, 'search').mockResolvedValue('<html>' as never)
    vi.spyOn(GatewayApi.workspace, 'searchAssets').mockResolvedValue({
      items: [{ kind: 'factor', id: 'f1', title: '动量' }],
    })
    const { menu } = open('@')
    await pause()
    expect(menu.get('[role="option"]').text()).toContain('动量')
    expect(menu.get('[role="alert"]').text()).toBe('搜索失败：搜索结果无法读取')
  })
})
