import { afterEach, describe, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import type { HomepageCard } from '@/services/api/records/settings'
import { formatReferenceLink } from '../model/referenceLinks'
import { cutReferenceLinks } from './draftReferences'
import { fieldHeights } from './field/fieldHeights'
import { decideSend, type SendFacts } from './sendRules'
import { useStarterSuggestion } from './useStarterSuggestion'

const AtRest: SendFacts = {
  isOccupied: false,
  needsAnswer: false,
  deliveryBlocked: false,
  chosenMode: 'queue',
  hasContent: true,
  uploadsBusy: false,
  referenceCount: 0,
  canStop: false,
  contextBlocked: false,
  hasRun: false,
  canCompact: () => true,
  isImageRefused: () => false,
}
const Steering = { chosenMode: 'steer', hasRun: true, canStop: true } as const

it.each<[string, Partial<SendFacts>, string]>([
  ['你好', { isOccupied: true, needsAnswer: true }, 'ignore'],
  ['', { hasContent: false, needsAnswer: true }, '请先完成上方选择，或停止本轮等待'],
  ['', { hasContent: false, uploadsBusy: true }, 'ignore'],
  ['', { referenceCount: 20 }, 'queue'],
  ['/new', { uploadsBusy: true, referenceCount: 21 }, '请等待文件保存完成，或移除失败的上传项后再发送。'],
  ['/new', { referenceCount: 21 }, '最多引用 20 个资源'],
  ['/compact', { referenceCount: 1 }, '控制命令不能携带资源引用；引用和文字已保留，请先移除引用再执行命令。'],
  ['/create_skill 选股', { ...Steering, referenceCount: 1 }, 'queue'],
  ['/create_skill', {}, '请描述需求，再发送以创建个人技能'],
  ['/new', Steering, 'new'],
  ['/new 一个', {}, '未知命令，输入 / 查看可用命令'],
  ['/stop', Steering, 'stop'],
  ['/stop', {}, '当前没有运行中的任务'],
  ['/clone', {}, 'clone'],
  ['/clone 它', { deliveryBlocked: true }, '请等待选择处理完成'],
  ['/compact', Steering, '运行中只能插入普通消息'],
  ['/compact 保留结论', {}, 'queue'],
  ['/compact', { contextBlocked: true, canCompact: () => false }, '会话上下文恢复完成后才能执行此操作'],
  ['/compact', { canCompact: () => false }, '请先完成一轮对话，再压缩上下文'],
  ['看图', { isImageRefused: () => true }, '当前模型仅支持文本，请切换到多模态模型后分析图片。'],
  ['看图', { ...Steering, isImageRefused: () => true }, '当前任务使用的模型仅支持文本，请使用排队发送分析图片。'],
  ['你好', { contextBlocked: true }, 'queue'],
  ['你好', { ...Steering, contextBlocked: true }, '会话上下文恢复完成后才能执行此操作'],
  ['你好', { ...Steering, hasRun: false }, '当前没有可引导的运行'],
  ['你好', { ...Steering, deliveryBlocked: true }, 'queue'],
  ['你好', Steering, 'steer'],
])('"%s" with %j: %s', (text, facts, outcome) => {
  const decision = decideSend(text, { ...AtRest, ...facts })
  expect('reason' in decision ? decision.reason : 'mode' in decision ? decision.mode : decision.action).toBe(outcome)
})

it('cuts every link to a reference and keeps the caret among the same words', () => {
  const file = { kind: 'file', path: 'a.csv' } as const
  const [link, other] = [formatReferenceLink(file), formatReferenceLink({ ...file, path: 'b.csv' })]
  const text = `一${link}二${link}三${other}`

  expect(cutReferenceLinks(text, text.indexOf('三'), file)).toEqual({ text: `一二三${other}`, caret: 2 })
  expect(cutReferenceLinks(text, 4, file).caret).toBe(1)
  expect(cutReferenceLinks(text, 0, file).caret).toBe(0)
})

it.each([
  [800, true, false, { min: 44, max: 180 }],
  [300, false, true, { min: 72, max: 124 }],
  [160, false, false, { min: 44, max: 44 }],
])('lets the field grow within %i px', (room, isWide, hasReferences, heights) => {
  expect(fieldHeights(room, isWide, hasReferences)).toEqual(heights)
})

describe('the starter', () => {
  const aCard = (id: string, type: HomepageCard['type']) => ({ id, type, title: id, description: '', prompt: id })

  function start(cards: HomepageCard[]) {
    vi.useFakeTimers()
    vi.spyOn(Math, 'random').mockReturnValue(0)
    const enabled = ref(true)
    const inputs = { enabled: () => enabled.value, visible: () => true, scope: () => 'a', cards: () => cards }
    const { suggestion, phase } = effectScope().run(() => useStarterSuggestion(inputs))!
    const after = (ms: number) => (vi.advanceTimersByTime(ms), `${suggestion.value?.id} ${phase.value}`)
    return { enabled, after }
  }

  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })

  it('fades to a card of another type, and keeps its card while the user types', async () => {
    const { enabled, after } = start([aCard('a', 'factor'), aCard('b', 'factor'), aCard('c', 'fetch')])
    expect([7839, 1, 160, 160, 7679, 1].map(after)).toEqual([
      'a visible',
      'a exiting',
      'c entering',
      'c visible',
      'c visible',
      'c exiting',
    ])

    enabled.value = false
    await nextTick()
    expect(after(60_000)).toBe('c visible')
    enabled.value = true
    await nextTick()
    expect(after(0)).toBe('c visible')
  })

  it('stands still with a single card', () => {
    start([aCard('a', 'factor')])
    expect(vi.getTimerCount()).toBe(0)
  })
})
