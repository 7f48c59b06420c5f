/*
 * Checks the bill card from the outside, through `summarizeBillingEntry`, and the number helpers
 * beneath it directly. The first table covers charge and status, the second title, usage lines and
 * time. The last test covers exact comparison and rounding.
 */
import { expect, it } from 'vitest'
import type { BillingEntry } from '@/services/api/records/billing'
import { compareBillingDecimals, formatDecimal4 } from './billingDecimals'
import { summarizeBillingEntry } from './billSummary'
import { formatNumber } from './measures'

/**
 * The cast lets each case give just the fields that matter to it.
 */
const summaryOf = (bill: object) => summarizeBillingEntry(bill as BillingEntry)

// Each case is laid over a due amount of "0.5". "0.2" paid is partial, while "0.50" equals the
// whole and is not. A missing `settled_amount` and a null one lead to different answers.
it.each([
  [{ state: 'settled', mode: 'shadow' }, '试算：0.5 算力', '未扣费'],
  [{ state: 'released' }, '本次扣费：0 算力', '未扣费'],
  [{ state: 'pending', settled_amount: '0' }, '预计扣费：0.5 算力', '待结算'],
  [{ state: 'pending', settled_amount: '0.2' }, '已扣：0.2 算力', '部分扣费，应扣 0.5 算力'],
  [{ state: 'processing', settled_amount: '0.50' }, '已扣：0.5 算力', '待结算'],
  [{ state: 'settled' }, '本次扣费：0.5 算力', ''],
  [{ state: 'settled', amount: 1.25 }, '本次扣费：1.25 算力', ''],
  [{ state: 'settled', settled_amount: null }, '本次扣费：—', '扣费信息未知'],
  [{ state: 'settled', settled_amount: '0.3' }, '本次扣费：0.3 算力', '部分扣费，应扣 0.5 算力'],
  [{ state: 'settled', kind: 'sandbox' }, '本次扣费：—', '扣费信息未知'],
  [{ state: 'stopped', kind: 'sandbox', settled_amount: '0.3' }, '本次扣费：0.3 算力', ''],
  [{ state: 'needs_review' }, '预计扣费：0.5 算力', '待复核'],
  [{ state: 'active', category: 'sandbox' }, '预计扣费：0.5 算力', '计费中'],
  [{ state: 'closing', category: 'sandbox' }, '预计扣费：0.5 算力', '对账中'],
  [{ state: 'refunded' }, '预计扣费：0.5 算力', '状态待确认'],
  [{ state: 'failed', amount: undefined }, '扣费信息待确认', '状态待确认'],
])('a bill of 0.5 with %j says "%s", "%s"', (fields, charge, status) => {
  // An explicit `amount: undefined` in a case still overrides the "0.5", because spreading copies
  // undefined too. That is how the last case gets a bill without an amount.
  expect(summaryOf({ amount: '0.5', ...fields })).toMatchObject({ charge, status })
})

// The figures can be followed by hand: 12,000 + 30,000 + 0 input tokens make 4.2 万, 3,725,000 ms
// are 3,725 seconds, and 2 ** 29 bytes are half a GiB. With a zero count but no amount, the search
// line stays.
it.each([
  [
    {
      model_name: '示例模型',
      request_count: 3,
      usage: { input: 12_000, cacheRead: 30_000, cacheWrite: 0, output: 2345 },
      model_amount: '1.2300',
      search_count: 0,
      search_amount: '0.0000',
    },
    ['会话运行扣费', '模型：示例模型 · 3 轮', '模型消耗：输入 4.2 万 · 输出 0.23 万 · 1.23 算力'],
  ],
  [
    { usage: { input: 1 }, search_count: 0, fetch_count: null },
    ['会话运行扣费', '模型：— · — 轮', '模型消耗：输入 — · 输出 — · —', '联网搜索：0 次 · —', '网页读取：— 次 · —'],
  ],
  [
    { kind: 'strategy_parameter_tuning', category: 'strategy_backtest', child_count: 3, runtime_ms: 3_725_000 },
    ['策略参数调优', '候选：0 / 3 组已结算', '总运行时长：1 小时 2 分钟 5 秒 · 计费 — 分钟'],
  ],
  [
    { category: 'factor_backtest', online_ms: 999, billed_minutes: 1, peak_rss_bytes: 2 ** 29, usage_complete: false },
    ['因子分析运行扣费', '运行时长：0 秒 · 计费 1 分钟', '内存峰值：0.5 GiB（观测不完整）'],
  ],
  [
    { kind: 'sandbox', minute_billing_policy: 'active_minute_v1', active_ms: 999_000, billed_minutes: 17 },
    ['沙箱运行扣费', '实际使用时长：16 分钟 39 秒 · 计费 17 分钟'],
  ],
])('tells what was used: %#', (fields, texts) => {
  // The instant is 01:30 in UTC, so the card must show 09:30, eight hours later.
  const { title, lines, time } = summaryOf({ ...fields, created_at: '2025-05-14T01:30:00Z' })
  expect([title, ...lines, time]).toEqual([...texts, '2025-05-14 09:30:00'])
})

it('compares and writes amounts exactly', () => {
  const pairs = [
    ['2e-1', '0.20'],
    ['9007199254740993', '9007199254740992'],
    [1, '0'],
    ['0.1e-10000', '0'],
  ]
  // The second pair differs only in the last digit and would be equal as floating-point numbers.
  // The third holds a number instead of a text, and the fourth has 10,001 decimals, one beyond the
  // limit; neither is compared.
  expect(pairs.map(([first, second]) => compareBillingDecimals(first, second))).toEqual([0, 1, undefined, undefined])
  // Rounding is half-up on the magnitude, and a result of zero drops its minus sign. The formatter
  // refuses an exponent, although the comparison above accepts one.
  expect(['1234.56789', '-0.00004', '-0.00005', '1e3', ''].map(formatDecimal4)).toEqual([
    '1,234.5679',
    '0',
    '-0.0001',
    '—',
    '—',
  ])
  // 1.005 is stored as slightly less than it reads, so it rounds down to 1. An empty text converts
  // to 0, while null is a dash.
  expect([1000, 0, -0.001, -1234.567, 1.005, '', null].map(value => formatNumber(value))).toEqual([
    '1,000',
    '0',
    '0',
    '-1,234.57',
    '1',
    '0',
    '—',
  ])
})
