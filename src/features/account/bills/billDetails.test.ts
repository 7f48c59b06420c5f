/*
 * Checks the rows and lines of bill details for tuning batches, sandboxes and conversations. Rows
 * are mostly flattened to "label value" texts, so one comparison covers wording, order and which
 * rows are left out.
 */
import { expect, it } from 'vitest'
import type { BillingEntry } from '@/services/api/records/billing'
import type { LabelValueRow } from '../amounts/measures'
import { conversationRows, requestRows, researchRows, sandboxRows, tuningChildren } from './billDetails'

const texts = (rows: LabelValueRow[]) => rows.map(({ label, value }) => `${label} ${value}`)

it('tells a tuning batch and its children', () => {
  const wallet = { transaction_count: 1, transactions_tail: [{ type: 'charge', minute: 20, transaction_id: 'tx_1' }] }
  const first = { state: 'settled', amount: '1.0', run_id: 'bt_c1', failure_category: 'timeout', ...wallet }
  const children = [first, { candidate_index: 4 }, { candidate_index: 5, tuning_phase: 'validation' }]
  // The null `settled_amount` must leave its row out, whereas the numeric `amount` keeps its row
  // and shows a dash. Without `child_count`, the total of 3 comes from the list of children.
  const batch = {
    kind: 'factor_parameter_tuning',
    amount: 3,
    settled_amount: null,
    failure_category: 'timeout',
    children,
  }

  expect(texts(researchRows(batch as unknown as BillingEntry))).toEqual([
    '候选子任务 0 / 3 已结算',
    '总运行时长 —',
    '计费分钟 —',
    '应扣算力 —',
    '结束原因 任务未正常完成',
  ])
  // The first child has no index and takes its position, 0, which becomes 候选 1. Index 4 becomes 候选
  // 5, and the validation phase outranks index 5.
  const told = tuningChildren({ children })
  expect(told.map(child => child.name)).toEqual(['候选 1', '候选 5', '样本外验证'])
  expect(told[0].outcome).toBe('本次扣费：1 算力 · 已结算')
  expect(told[0].notes).toEqual(['子运行：bt_c1', '钱包流水：扣款 20 分钟 tx_1（共 1 笔）'])
  // The first two rows, run time and billed minutes, are skipped. The same "timeout" reads
  // differently here than on the batch, because each caller supplies its own wording for unlisted
  // failures.
  expect(texts(told[0].rows).slice(2)).toEqual(['内存峰值 未记录', '应扣算力 1 算力', '结束原因 用户取消'])
})

it('tells the size of a sandbox', () => {
  const rows = sandboxRows({ sandbox_configuration: { cpu_cores: 2, memory_bytes: 2 ** 32 }, online_ms: 60_000 })
  expect(texts(rows)).toEqual(['沙箱配置 2 核 · 4 GiB', '在线时长 1 分钟', '计费分钟 —'])
})

it('lists the search even when none was made, and numbers only the model calls', () => {
  const request_items = [
    { kind: 'search', quantity: 1, compute: '0', reason: 'search_failed_waived' },
    { kind: 'model', usage: { input: 1000, cacheRead: 3000, cacheWrite: 500, output: 200 }, compute: '1.2' },
    { kind: 'mirt_web_fetch', quantity: 2, state: 'released' },
    {},
  ]
  const bill = { search_count: 0, search_amount: '0', fetch_count: 0, fetch_amount: '0', request_items }

  // The search row is last because a fetch count and amount of zero drop the fetch row, and no
  // unit prices are given.
  expect(texts(conversationRows(bill)).pop()).toBe('联网搜索 0 次 · 0 算力')
  // The empty item counts as a model call, and the two web tools do not use up a number.
  expect(requestRows(bill).map(row => row.title)).toEqual([
    '联网搜索',
    '第 1 轮模型调用',
    '网页读取',
    '第 2 轮模型调用',
  ])
  expect(
    requestRows(bill)
      .slice(0, 3)
      .map(row => row.summary),
  ).toEqual([
    '1 次 · 0 算力 · 搜索失败，本次免收',
    '输入 0.45 万（非缓存 0.1 万 · 缓存读取 0.3 万 · 缓存写入 0.05 万） · 输出 0.02 万 · 1.2 算力',
    '2 次 · — · 本次免收',
  ])
})
