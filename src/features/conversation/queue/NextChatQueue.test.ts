// @vitest-environment jsdom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import type { QueuedMessage } from '@/services/api/records/sessions'
import NextChatQueue from './NextChatQueue.vue'

enableAutoUnmount(afterEach)
afterEach(() => void vi.useRealTimers())

const aMessage = (fields: object = {}) =>
  ({ id: 'a', text: '再看看银行', status: 'pending', delivery_mode: 'queue', ...fields }) as QueuedMessage

function show(props: Partial<InstanceType<typeof NextChatQueue>['$props']> = {}) {
  const queue = mount(NextChatQueue, {
    props: { messages: [aMessage()], activeRunId: 'run', active: true, ...props },
    global: { plugins: [createPinia()] },
  })
  async function press(label: string) {
    await queue.get(`[aria-label="${label}"]`).trigger('tap')
    await flushPromises()
  }
  return { queue, press, hasMenu: () => queue.find('[role="menu"]').exists() }
}

const [STEER, REMOVE, MORE] = ['立即引导', '移出队列', '更多排队消息操作']

it.each([
  [{}, '引导', [STEER, REMOVE, MORE]],
  [{ delivery_mode: 'steer' }, '引导', [REMOVE, MORE]],
  [{ source: 'schedule', delivery_mode: 'steer' }, '定时任务', [REMOVE, MORE]],
  [{ source: 'schedule' }, '定时任务', [REMOVE, MORE]],
  [{ status: 'rejected' }, '消息未能发送，请编辑后重试。未能发送', [REMOVE, MORE]],
  [{ status: 'rejected', user_message: ' ', error: '模型不可用' }, '模型不可用未能发送', [REMOVE, MORE]],
  [{ status: 'uncertain', error: 'x' }, '服务端状态尚未确认，请等待队列轮询结果状态待确认', []],
  [{ status: 'uncertain', error_code: 'session_path_changed' }, '会话路径已变化，请取消此条后重新发送状态待确认', []],
  [{ status: 'queued' }, 'queued', []],
])('shows a message with %j', (fields, words, buttons) => {
  const { queue } = show({ messages: [aMessage(fields)] })
  expect(queue.text().replace(/\s/g, '')).toBe(`再看看银行${words}`)
  expect(queue.findAll('[role="button"]').map(button => button.attributes('aria-label'))).toEqual(buttons)
})

it('offers no steering while no run is live', () => {
  expect(show({ activeRunId: null }).queue.find(`[aria-label="${STEER}"]`).exists()).toBe(false)
})

it.each([
  [STEER, 'steer'],
  [REMOVE, 'cancel'],
])('takes a double click on "%s" for one press, though the next message has moved up', async (label, event) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { queue, press } = show({ messages: [aMessage(), aMessage({ id: 'b' })] })
  await press(label)
  await queue.setProps({ messages: [aMessage({ id: 'b' })] })
  await press(label)
  expect(queue.emitted(event)).toEqual([[aMessage()]])

  vi.setSystemTime(Date.now() + 500)
  await press(label)
  expect(queue.emitted(event)).toHaveLength(2)
})

it('edits through the menu, and says why it cannot', async () => {
  const { queue, press, hasMenu } = show({ editDisabled: true })
  await press(MORE)
  await queue.get('[role="menuitem"]').trigger('tap')
  expect(queue.text()).toContain('请先处理当前草稿和引用，再编辑队列消息')

  await queue.setProps({ editDisabled: false })
  await queue.get('[role="menuitem"]').trigger('tap')
  expect([queue.emitted('edit'), hasMenu()]).toEqual([[[aMessage()]], false])
})

it.each([
  [{ messages: [aMessage({ id: 'b' }), aMessage()] }, true],
  [{ messages: [aMessage({ id: 'b' })] }, false],
  [{ messages: [aMessage({ status: 'dispatching' })] }, false],
  [{ active: false }, false],
])('after %j the menu is open: %s', async (props, isOpen) => {
  const { queue, press, hasMenu } = show()
  await press(MORE)
  await queue.setProps(props)
  await queue.setProps({ messages: [aMessage()], active: true })
  expect(hasMenu()).toBe(isOpen)
})
