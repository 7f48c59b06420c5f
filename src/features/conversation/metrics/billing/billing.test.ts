import { describe, expect, it } from 'vitest'
import type { RunCostRecord } from '@/services/api/records/costs'
import type { RunRecord } from '@/services/api/records/runs'
import { estimateRunCost } from './estimate'
import { mergeTurnRuns } from './mergeTurnRuns'
import { summarizeRunBilling } from './runBilling'
import { turnBillingSummary } from './turnBilling'

const usage = { uncached_input_tokens: 1500, cache_write_tokens: 500, cache_read_tokens: 3000, output_tokens: 1000 }
const pricing = { currency: 'CNY', input: '2', cache_read: '0.5', cache_write: '2.5', output: '8' }

const aRun = (fields: RunRecord = {}): RunRecord => ({ id: 'a', status: 'completed', usage, ...fields })
const using = (name: string): RunRecord => ({ timeline: [{ id: 't', kind: 'tool', name }] })
const aBill = (fields: RunCostRecord = {}): RunCostRecord => ({
  run_id: 'a',
  rule_source: 'snapshot',
  display_pricing: pricing,
  cny_to_compute: '100',
  ...fields,
})
const closed = (amount: string, settled?: string, state?: string): RunCostRecord => ({
  billing_complete: true,
  amount_compute: amount,
  settled_amount_compute: settled,
  billing_state: state,
})

it('merges the runs of a turn without counting one twice or a missing figure as zero', () => {
  const merged = mergeTurnRuns([
    aRun({
      id: 'c',
      created_at: '2026-01-02T00:00:00Z',
      duration_ms: 5,
      logical_status: 'running',
      usage: { output_tokens: 1 },
    }),
    aRun({ id: 'b', created_at: '2026-01-01T00:00:00Z', duration_ms: 10, included_run_ids: ['a', 'b'] }),
    aRun({ duration_ms: 1000, ...using('mirt_web_search') }),
  ])
  expect(merged).toMatchObject({
    id: 'c',
    status: 'running',
    duration_ms: 15,
    included_run_ids: ['a', 'b', 'c'],
    timeline: [],
  })
  expect(merged.usage).toEqual({ output_tokens: 1001 })
})

it.each<[RunCostRecord, string | undefined]>([
  [{}, '1.275'],
  [{ display_pricing: { ...pricing, cache_write_billing: 'included' } }, '1.25'],
  [{ display_pricing: { ...pricing, currency: 'USD' }, usd_to_compute: '700' }, '8.925'],
  [{ display_pricing: { ...pricing, currency: 'USD' }, usd_to_compute: '700', rule_source: 'current' }, undefined],
  [{ display_pricing: { ...pricing, cache_write_1h: '5' } }, undefined],
  [{ display_pricing: { ...pricing, output: undefined } }, undefined],
  [{ cny_to_compute: '0' }, undefined],
])('estimates with %j: %s', (fields, compute) => {
  expect(estimateRunCost(mergeTurnRuns([aRun()]), aBill(fields))).toBe(compute)
})

it.each<[RunCostRecord | undefined, string, string | undefined, boolean, string]>([
  [{ ...closed('1'), inherited_partial: true }, '缺少完整用量', undefined, false, '这是继承的部分运行记录'],
  [undefined, '账单记录缺失', undefined, false, '此运行暂时没有'],
  [
    { ...closed('9'), billing_mode: 'shadow' },
    '试算 · 未扣费',
    '1.275',
    true,
    '影子计费，不会实际扣费。试算使用本轮冻结',
  ],
  [
    { billing_mode: 'off', cny_to_compute: '' },
    '试算 · 未扣费',
    undefined,
    false,
    '计费关闭，不会实际扣费。用量或价格不完整',
  ],
  [closed('2', '3', 'NEEDS_REVIEW'), '待复核', '3', false, '算力记录需要复核'],
  [closed('0.0', '0', 'settled'), '免收', '0', true, '本轮实际算力为零。'],
  [closed('5', undefined, 'waived'), '免收', '0', true, '本轮实际算力为零。'],
  [closed('10', '4', 'settled'), '部分扣款', '10', true, '已扣 4 算力，总费用 10 算力。'],
  [closed('10', '10.0'), '已扣', '10', true, '$'],
  [closed('10', undefined, 'settled'), '已扣', '10', true, '$'],
  [closed('10', '0'), '待结算', '10', true, '账单算力已确定'],
  [{ billing_state: 'failed', settled_amount_compute: '1' }, '待复核', '1.275', false, '已扣 1 算力。试算'],
  [{ settled_amount_compute: '2' }, '部分扣款 · 待结算', '2', true, '目前已扣 2 算力。试算'],
  [{ amount_compute: '1', search_amount_compute: '0.3' }, '估算 · 待结算', '1.575', true, '.*已包含账单确认的联网搜索'],
  [{ search_count: 1 }, '估算 · 待结算', '1.275', false, '.*联网搜索算力尚未确定'],
  [{ ...closed(5 as never), display_pricing: undefined }, '待复核', undefined, false, '账单尚不完整，且缺少完整用量'],
  [{ ...closed('1', '1'), fetch_count: 2 }, '已扣 · 网页读取费用未知', '1', false, ' 网页读取算力尚未确定'],
])('classifies the bill %j as %s', (fields, status, amount, complete, noteStart) => {
  const summary = summarizeRunBilling(fields && aBill(fields), mergeTurnRuns([aRun()]))
  expect([summary.status, summary.amountCompute, summary.complete]).toEqual([status, amount, complete])
  expect(summary.note).toMatch(new RegExp(`^${noteStart}`))
})

describe('a turn', () => {
  const runs = [aRun(), aRun({ id: 'b', ...using('mirt_web_fetch') })]

  it("adds the latest bill of each of its runs, and no other turn's", () => {
    const summary = turnBillingSummary(runs, [
      aBill(closed('7')),
      aBill({ ...closed('0.1', '0.1'), model_amount_compute: '0.1' }),
      aBill({ ...closed('0.2'), run_id: 'b', fetch_count: 2, fetch_amount_compute: '0.05' }),
      aBill({ ...closed('9'), run_id: 'other' }),
    ])
    expect(summary).toMatchObject({ status: '已扣 · 待结算', amountCompute: '0.3', complete: true })
    expect(summary).toMatchObject({ modelAmountCompute: undefined, fetchAmountCompute: '0.05', fetchCount: 2 })
  })

  it('is incomplete while a run has no bill', () => {
    expect(turnBillingSummary(runs, [])).toBeUndefined()
    const summary = turnBillingSummary([aRun({ included_run_ids: ['a', 'gone'] })], [aBill(closed('1', '1'))])
    expect(summary).toMatchObject({ status: '已扣 · 账单记录缺失', amountCompute: '1', complete: false })
    expect(turnBillingSummary(runs, [aBill({ run_id: 'other' })])?.amountCompute).toBeUndefined()
  })
})
