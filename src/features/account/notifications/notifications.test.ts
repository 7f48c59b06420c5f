// @vitest-environment jsdom
import { until } from '@test/support/nextStore'
import { firePage } from '@test/support/pageHooks'
import { useSectionRig } from '@test/support/section'
import { expect, it, vi } from 'vitest'
import type { BillingNotification } from '@/services/api/records/billing'
import { notificationCharge, notificationSummaryLines, notificationTitle } from './notificationTexts'
import { createNotifications } from './useNotifications'

const { gateway, open } = useSectionRig()
const READ = 'POST notifications/:id/read'

/**
 * Waits for the first rows, so each test starts from a list already read. Unread rows are counted
 * by their missing read_at, and the tests start with three of them.
 */
async function openList() {
  const onChanged = vi.fn()
  const { screen: list } = await open('notifications', () => createNotifications(onChanged))
  await until(() => list.items.length > 0)
  return { list, onChanged, unreadRows: () => list.items.filter(item => !item.read_at).length }
}

it('keeps the first record of a repeated notification, and stops at a repeated cursor', async () => {
  const { list } = await openList()
  const [first] = list.items
  // The first record comes back with a numeric id, which matches only because ids are turned into
  // strings. Only "older" is new, so 10 rows become 11.
  const notifications = [{ id: Number(first.id), category: 'sandbox' }, { id: 'older' }]
  // The reply names the very cursor that was asked for. The list must then end with an empty
  // cursor instead of fetching the same page again.
  gateway.faults.answer('GET notifications', 200, { notifications, next_cursor: list.nextCursor })
  await list.loadMore()
  expect([list.items[0], list.items.length, list.nextCursor]).toEqual([first, 11, ''])
})

it('marks one at a time, and leaves a row unread when that fails', async () => {
  const { list, onChanged, unreadRows } = await openList()
  gateway.faults.answer(READ, 500, { message: '暂时无法标记' })
  await list.markRead(list.items[0])
  expect([list.actionError, unreadRows(), onChanged.mock.calls.length]).toEqual(['暂时无法标记', 3, 0])

  // The first call sets markingId before it waits, so the second returns without a request: unread
  // rows go from 3 to 2 and onChanged is heard once.
  await Promise.all([list.markRead(list.items[0]), list.markRead(list.items[1])])
  expect([list.actionError, unreadRows(), onChanged.mock.calls.length]).toEqual(['', 2, 1])
})

it('marks all that were listed, and not one that arrived since', async () => {
  const { list, unreadRows } = await openList()
  // This charge comes after the list was read and so lies beyond the watermark. It shows up as the
  // one unread row after the reload.
  gateway.billing.charge(1001, { category: 'factor_backtest', amount: '1' })
  await list.markAllRead()
  expect(unreadRows()).toBe(0)
  await list.loadFirst()
  expect(unreadRows()).toBe(1)
})

it('reads the list again when the app was hidden during a mark', async () => {
  const { list, unreadRows } = await openList()
  // The reply is held and not released, so the count of 2 can come only from reading the list
  // again.
  const reply = gateway.faults.hold(READ)
  void list.markRead(list.items[0])
  await reply.arrived
  firePage('hide')
  firePage('show')
  await until(() => unreadRows() === 2)
  expect(list.markingId).toBe('')
})

// Missing fields come out as a dash. So does an amount given as a number, as in the sandbox case,
// while the text "1" is worded as 1 算力.
it.each([
  [
    { category: 'strategy_tuning', amount_compute: '3.20', amount: '9' },
    ['策略参数调优', '本批调优任务已结算', '本次扣费：3.2 算力'],
  ],
  [
    { category: 'sandbox', online_ms: 61_000, amount: 2 },
    ['沙箱运行扣费', '在线时长：1 分钟 1 秒 · 计费 — 分钟', '本次扣费：—'],
  ],
  [
    { category: 'conversation', model_id: 'm', model_amount: 1, amount: '1' },
    ['会话运行扣费', '模型：m · — 轮', '模型消耗：输入 — · 输出 — · —', '联网搜索：— 次 · —', '本次扣费：1 算力'],
  ],
])('words %j', (fields, texts) => {
  const item = { id: '1', ...fields } as BillingNotification
  expect([notificationTitle(item), ...notificationSummaryLines(item), notificationCharge(item)]).toEqual(texts)
})
