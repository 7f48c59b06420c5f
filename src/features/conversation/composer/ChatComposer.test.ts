// @vitest-environment jsdom
import { useWeixinFiles } from '@test/support/fakeFiles'
import { until, useNextRig } from '@test/support/nextStore'
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { getActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import type { FinishedUpload } from '@/services/api/records/uploads'
import { provideChatFrame, type ChatFrame } from '../chat/useChatFrame'
import { formatReferenceLink } from '../model/referenceLinks'
import NextComposerSettings from '../settings/NextComposerSettings.vue'
import NextReferenceSuggestions from '../suggestions/NextReferenceSuggestions.vue'
import NextComposerUploads from '../uploads/NextComposerUploads.vue'
import ChatComposer from './ChatComposer.vue'

// What happens when replies come late or the user moves on meanwhile. The plain journeys are in test/web.
const { gateway, start } = useNextRig()
enableAutoUnmount(afterEach)

const linksTo = (count: number) =>
  Array.from({ length: count }, (_, index) => formatReferenceLink({ kind: 'file', path: `${index}.csv` })).join('')

/** Starts the app, anew when it was running. */
async function openComposer(sessionId = gateway.conversation.seedSession({ turns: ['你好'] })) {
  const next = await start()
  await next.openSession(sessionId)

  let frame!: ChatFrame
  const props = { wide: true, availableHeight: 600, menuHeight: 360, keyboardInset: 0, adjustPosition: true }
  const flags = { editing: false, answeringQuestion: false, cancellingQuestion: false }
  const Host = defineComponent(() => {
    frame = provideChatFrame(() => false)
    return () => h(ChatComposer, { ...props, ...flags })
  })
  const composer = mount(Host, { global: { plugins: [getActivePinia()!] } }).getComponent(ChatComposer)

  const type = (value: string) => composer.get('textarea').trigger('input', { detail: { value } })
  const press = (text: string) =>
    composer
      .findAll('[role="button"]')
      .find(button => button.text() === text)!
      .trigger('tap')
  return { next, sessionId, frame, composer, type, press }
}

async function queueBehindRun(next: Awaited<ReturnType<typeof start>>, ...texts: string[]) {
  gateway.conversation.pause()
  for (const text of ['先做这个', ...texts]) await next.send(text)
  return next.snapshot!.queue!.messages
}

it('takes a model back that could not be saved, and says why', async () => {
  const { next, frame, composer } = await openComposer()
  gateway.faults.answer('PUT user/config', 500, { code: 'internal_error' })
  composer.getComponent(NextComposerSettings).vm.$emit('model', 'glm-test')
  expect(next.config).toMatchObject({ model_id: 'glm-test', thinking_level: '' })

  await until(() => !frame.actionBusy.value)
  expect(next.config).toMatchObject({ model_id: 'claude-test', thinking_level: 'low' })
  expect(frame.errorLine.value).toBe('服务暂时不可用')
})

it('does not tell the failure of an action in the conversation that was opened meanwhile', async () => {
  const { next, frame } = await openComposer()
  let fail!: (error: Error) => void
  const action = frame.runChatAction(() => new Promise((_, reject) => (fail = reject)))
  next.newSession()
  await nextTick()
  expect(frame.actionBusy.value).toBe(false)

  fail(new Error('晚到的失败'))
  await action
  expect(frame.errorLine.value).toBe('')
})

it.each([
  ['while the app runs', false],
  ['over a restart', true],
])('keeps an upload for the conversation in which it was picked, %s', async (_, restarts) => {
  const before = await openComposer()
  const { sessionId } = before
  const receipt = { name: 'a.csv', reference: { kind: 'file', path: 'uploads/a.csv' } } as FinishedUpload
  before.next.newSession()
  const upload = { receipt, conversationKey: sessionId, generation: before.next.generation }
  before.composer.getComponent(NextComposerUploads).vm.$emit('ready', upload)
  expect(before.next.workspaceReferences).toEqual([])

  const { next, composer, press } = restarts ? await openComposer(sessionId) : before
  await next.openSession(sessionId)
  await until(() => composer.text().includes('1 个文件已保存到工作区。'))
  await press('添加这些文件的引用')
  expect(next.workspaceReferences).toEqual([{ kind: 'file', path: 'uploads/a.csv', name: 'a.csv' }])
  expect(composer.text()).not.toContain('已保存到工作区')
})

it.each([
  ['gets its session', true],
  ['goes on along a new path', false],
])('keeps an upload with its conversation when that %s', async (_, isNew) => {
  const { next, composer } = await openComposer()
  const put = gateway.faults.hold('PUT workspace/uploads/:id/content')
  if (isNew) next.newSession()
  await nextTick()
  const sending = isNew ? next.send('第一条') : next.resendMessage(next.turns[0].messages[0], '改过的问题')
  useWeixinFiles().picks.push([{ name: 'a.csv', content: 'abc' }])
  void composer.getComponent(NextComposerUploads).vm.choose()
  await Promise.all([sending, put.arrived])
  await nextTick()
  expect(composer.text()).toContain('a.csv')

  put.release()
  await until(() => next.workspaceReferences[0]?.path === 'uploads/a.csv')
  next.newSession()
  await nextTick()
  expect(composer.text()).not.toContain('a.csv')
})

it('lets pasted links pass the limit of references, but neither the menu nor the send', async () => {
  const { next, frame, composer, type } = await openComposer()
  const full = linksTo(20)
  await type(full)
  expect(composer.text()).toContain('已引用 20 个资源')

  composer.getComponent(NextReferenceSuggestions).vm.$emit('replace', {
    from: 0,
    to: 0,
    text: formatReferenceLink({ kind: 'factor', id: 'f1' }),
    sourceText: full,
    scopeKey: frame.suggestionScopeKey.value,
  })
  expect([next.draft, frame.errorLine.value]).toEqual([full, '当前消息最多添加 20 个引用资源。'])

  await type(linksTo(21))
  await composer.vm.sendDraft()
  expect(composer.text()).toContain('超过引用上限，请移除部分资源')
  expect(frame.errorLine.value).toBe('最多引用 20 个资源')
})

it('keeps every queued message that was cancelled for editing while the user typed on', async () => {
  const { next, composer, type, press } = await openComposer()
  for (const message of await queueBehindRun(next, '第一条', '第二条')) {
    await type('')
    const editing = composer.vm.editQueuedMessage(message)
    await type('新的草稿')
    await editing
  }
  expect([next.draft, next.snapshot!.queue!.messages]).toEqual(['新的草稿', []])

  for (const text of ['第一条', '第二条']) {
    await type('')
    await press('恢复到输入框')
    expect(next.draft).toBe(text)
  }
  expect(composer.text()).not.toContain('消息已取消')
})

it('still has a queued message that was cancelled for editing after a restart, also in mid-request', async () => {
  const before = await openComposer()
  const [first, second] = await queueBehindRun(before.next, '第一条', '第二条')
  const editing = before.composer.vm.editQueuedMessage(first)
  await before.type('新的草稿')
  await editing
  await before.type('')
  const reply = gateway.faults.hold('DELETE sessions/:id/queue/:messageId')
  void before.composer.vm.editQueuedMessage(second)
  await reply.arrived

  const { next, composer, press } = await openComposer(before.sessionId)
  for (const text of ['第一条', '第二条']) {
    next.setDraft('')
    await until(() => composer.text().includes('恢复到输入框'))
    await press('恢复到输入框')
    expect(next.draft).toBe(text)
  }

  const { next: afterwards } = await openComposer(before.sessionId)
  expect(afterwards.draft).toBe('第二条')
})

it.each([
  ['loseReply', true],
  ['refuseConnection', false],
] as const)('after %s offers the text of a queued message back: %s', async (fault, isOffered) => {
  const { next, composer } = await openComposer()
  const [message] = await queueBehindRun(next, '第一条')
  gateway.faults[fault]('DELETE sessions/:id/queue/:messageId')
  await composer.vm.editQueuedMessage(message)
  expect([composer.text().includes('恢复到输入框'), next.draft]).toEqual([isOffered, ''])
})

it('tells a queued message that was cancelled from those that read like it and go out', async () => {
  const { next, composer, press } = await openComposer()
  const [first, second, third] = await queueBehindRun(next, '你好', '你好', '你好')
  for (const [fault, message] of [
    ['loseReply', second],
    ['refuseConnection', third],
  ] as const) {
    gateway.faults[fault]('DELETE sessions/:id/queue/:messageId')
    await composer.vm.editQueuedMessage(message)
  }
  const isOffered = () => composer.text().includes('恢复到输入框')
  expect([isOffered(), next.snapshot!.queue!.messages.map(({ id }) => id)]).toEqual([true, [first.id, third.id]])

  gateway.conversation.resume()
  await gateway.conversation.whenIdle()
  await until(() => next.turns.length === 4 && !next.currentRunId)
  await press('恢复到输入框')
  expect([next.draft, isOffered()]).toEqual(['你好', false])
})

it('does not call a queued message cancelled when the gateway has refused to cancel it', async () => {
  const { next, composer } = await openComposer()
  const [message] = await queueBehindRun(next, '第一条')
  gateway.faults.answer('DELETE sessions/:id/queue/:messageId', 409, { message: '消息已开始发送' })
  // It has left the queue, and its turn is not loaded yet.
  await composer.vm.editQueuedMessage({ ...message, id: 'dispatched' })
  expect(composer.text()).not.toContain('消息已取消')
})

it('queues again once the run that was to be steered has ended', async () => {
  const { next, sessionId, composer, type, press } = await openComposer()
  await queueBehindRun(next)
  await type('补充')
  await press('排队发送')
  expect(composer.text()).toContain('立即引导')

  gateway.conversation.resume()
  await until(() => !next.currentRunId)
  await composer.vm.sendDraft()
  expect(gateway.conversation.messages(sessionId)).toEqual(['你好', '先做这个', '补充'])
})

it('does not stop a run with the double click that has started it', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { frame, composer, type } = await openComposer()
  const pressIcon = (label: string) => composer.get(`[aria-label="${label}"]`).trigger('tap')
  gateway.conversation.pause()
  await type('先做这个')
  await pressIcon('发送')
  await until(() => frame.canStop.value && !frame.actionBusy.value)

  await pressIcon('停止')
  expect(frame.stopping.value).toBe(false)
  vi.setSystemTime(Date.now() + 500)
  await pressIcon('停止')
  expect(frame.stopping.value).toBe(true)
})
