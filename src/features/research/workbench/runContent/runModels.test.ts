/*
 * Pins down how loose run records become the texts and numbers of the workbench: credits, stages,
 * frozen parameters, money, paging and dividends. The tests hand plain records straight to the
 * builders and compare what comes back, mostly in tables of input and expected output. Where time
 * matters, the present moment is passed in as an offset from one fixed instant, so durations do
 * not depend on when the tests run.
 */
import { describe, expect, it } from 'vitest'
import { formatElapsed } from './progress/elapsed'
import { parseUnsignedDecimal, runCreditSummary } from './progress/runCredits'
import { buildRunProgress } from './progress/runProgress'
import { buildRunSnapshot, formatYuanFixed } from './snapshot/runSnapshot'
import { dividendsFromPage, formatYuanTrimmed } from './strategy/dividends'
import { accountFigures, pagingOf } from './strategy/resultSections'

/**
 * Midnight UTC, the same instant that the analysis test below writes as a text without a zone.
 */
const START = Date.UTC(2024, 0, 2)
const at = (seconds: number) => new Date(START + seconds * 1000).toISOString()

describe('credits', () => {
  // The value is the charge less the refund: 12.5 − 2.5 gives 10. A refund above the charge gives
  // a dash, not a negative amount. Free, switched off and shadow billing read 0 even though 5 was
  // charged. Without a billing status, the note depends on whether the run is still going.
  it.each([
    [{ charged_credits: '12.5000', refunded_credits: '2.5', billing_status: 'settled' }, '10 算力', undefined],
    [{ charged_credits: '1e2', refunded_credits: 0, billing_status: 'pending' }, '100 算力', '未结算'],
    [{ charged_credits: '1', refunded_credits: '2', billing_status: 'needs_review' }, '—', '未结算 · 待复核'],
    [{ charged_credits: '5', billing_status: 'FREE' }, '0 算力', undefined],
    [{ charged_credits: '5', billing_mode: 'off' }, '0 算力', '计费关闭'],
    [{ charged_credits: '5', billing_status: 'shadow' }, '0 算力', '影子计费，不扣费'],
    [{ billing_mode: 'enforced', status: 'running' }, '—', '未结算'],
    [{ billing_mode: 'enforced', status: 'failed' }, '—', '结算状态未知'],
  ])('of %j', (run, value, note) => expect(runCreditSummary(run)).toEqual({ value, note }))

  // An exponent as such is fine, since '1e2' counts as 100 above; these are refused for its size.
  // Signs, a missing leading digit and non-numbers give null too, and nothing is thrown.
  it.each(['1e10001', '1.5e-10000', '-0', '.5', -1, NaN, null])('refuses the amount %j', amount => {
    expect(parseUnsignedDecimal(amount)).toBeNull()
  })
})

describe('progress', () => {
  // Parts of a second are cut, not rounded, so 59,999 ms stays at 59 seconds. Units that come to
  // zero are left out, and a negative span gives a dash.
  it.each([
    [999, '< 1 秒'],
    [59_999, '59 秒'],
    [60_000, '1 分'],
    [61_000, '1 分 1 秒'],
    [3_600_999, '1 小时'],
    [3_660_000, '1 小时 1 分'],
    [-1, '—'],
  ])('writes %i ms as %s', (ms, text) => expect(formatElapsed(ms)).toBe(text))

  it('finds the stage of a backtest that names none by its one open timing', () => {
    // Validation has an elapsed time and so is closed; simulation has only a start, which makes it
    // the open one.
    const stage_timings = { validation: { elapsed_ms: 2000 }, simulation: { started_at: at(5) } }
    const stagesWhen = (status: string) => {
      const { stages, summary, percent } = buildRunProgress(
        'strategy',
        { status, progress: { stage_timings } },
        START + 9000,
      )
      // Index 5 is the simulation, and index 3 a stage without any timing of its own.
      return [summary, percent, stages[2].state, stages[3].state, stages[5].state, stages[5].duration]
    }
    // The stage without timing counts as complete because a later one is active. The duration is
    // the 9 seconds of the present less the 5 of the start.
    expect(stagesWhen('running')).toEqual(['按交易日执行回测', null, 'complete', 'complete', 'active', '4 秒'])
    // Once the run has failed, the untimed stage is no longer assumed complete, and the open
    // timing stops counting, as its end is unknown.
    expect(stagesWhen('failed')).toEqual(['阶段信息暂不可用', null, 'complete', 'pending', 'failed', '—'])
  })

  // A factor snapshot adds a ninth stage to a backtest. A reported 130 percent is capped at 100, a
  // stage that is not known is shown by its raw name, and a cancelled run without progress counts
  // as stopped in the queue.
  it.each([
    ['strategy', { status: 'succeeded' }, '8 个阶段全部完成', 100],
    ['strategy', { status: 'succeeded', factor_version_snapshot: { version: 1 } }, '9 个阶段全部完成', 100],
    ['strategy', { status: 'running', progress: { stage: 'warmup', percent: 130 } }, '未知阶段：warmup', 100],
    ['factor', { status: 'failed', progress: { stage: 'clean', percent: 40 } }, '清洗标准化 · 失败', 40],
    ['factor', { status: 'cancelled' }, '任务排队 · 已停止', 0],
    ['factor', { status: 'running', execution_phase: 'executing' }, '阶段未知 · 状态未知', 0],
  ] as const)('sums up the %s run %j', (kind, run, summary, percent) => {
    expect(buildRunProgress(kind, run, START)).toMatchObject({ summary, percent })
  })

  it('counts the wait of an analysis from its creation, which is UTC without a zone', () => {
    // JavaScript reads a date and time without a zone as local, which would shift the wait by the
    // zone of the machine. The memory figure is 1.5 × 1024³ bytes.
    const run = { status: 'queued', created_at: '2024-01-02T00:00:00', peak_rss_bytes: 1_610_612_736 }
    const { stages, resources } = buildRunProgress('factor', run, START + 75_000)
    expect(stages[0]).toMatchObject({ isCurrent: true, duration: '1 分 15 秒' })
    expect(resources.map(({ value }) => value)).toEqual(['1 分 15 秒', '1.5 GiB', '—'])
  })
})

describe('the frozen parameters', () => {
  const period = { period_start: '2020-01-01', period_end: '2023-12-31' }

  // Missing parts leave no separator behind, while a slippage of 0 is still written. The ETF run
  // with empty `parameters` shows that its `params` are not used as a fallback, which the stock
  // run after it does get.
  it.each([
    [
      'factor',
      { params: { ...period, adjustment_cycle: 5, group_number: 10, factor_direction: -1, stock_pool: 'csi300' } },
      '2020-01-01 至 2023-12-31 · 调仓 5 日 · 分组 10 组 · 反向 · 股票池 csi300',
    ],
    ['factor', { params: { symbols: ['510300', '', 159915] } }, 'ETF 标的池 510300, 159915'],
    ['factor', { params: [] }, ''],
    ['strategy', { market: 'etf', parameters: {}, params: period }, ''],
    [
      'strategy',
      { market: 'stock', params: { period_end: '2023-12-31', init_balance: '1000000', standard_symbol: 'csi500' } },
      '结束 2023-12-31 · 初始资金 ¥1,000,000.00 · 基准指数 中证 500',
    ],
    [
      'strategy',
      {
        market: 'future',
        parameters: { backtest: { frequency: '1M', commission_rate: 1.2, slippage: 0, margin_rate: 1 } },
      },
      '分钟 · 手续费倍率 1.2 · 滑点 0 · 保证金倍率 1 倍',
    ],
  ] as const)('of the %s run %j', (kind, run, summary) => expect(buildRunSnapshot(kind, run).summary).toBe(summary))

  it.each([
    [{ factor_title: '动量', version: 3, name: '稳健' }, ['不可用', '动量', 'V3 · 稳健']],
    [undefined, ['不可用', 'f1', 'v1']],
  ])('name the bound factor by %j', (factor_version_snapshot, values) => {
    // With no backtest parameters the first field is the notice that they are unavailable; the
    // binding follows it, named by ids when there is no snapshot.
    const run = { factor_binding: { factor_id: 'f1', factor_version_id: 'v1' }, factor_version_snapshot }
    expect(buildRunSnapshot('strategy', run).fields.map(({ value }) => value)).toEqual(values)
  })
})

it('writes money with the sign and the decimals of its place', () => {
  // −1.005 must round by its decimal digits: `toFixed(2)` would give −1.00, as the binary value
  // lies just below the half.
  expect([1234567.891, -1.005, -0.001, ' '].map(formatYuanFixed)).toEqual(['¥1,234,567.89', '-¥1.01', '¥0.00', '—'])
  // The arrow function is needed because `map` would otherwise pass the index as the number of
  // decimals.
  const trimmed = [0.0525, 1234.5, true].map(amount => formatYuanTrimmed(amount, 12))
  expect([...trimmed, formatYuanTrimmed(-0.001)]).toEqual(['¥0.0525', '¥1,234.50', '—', '-¥0.00'])
  const run = {
    market: 'future',
    account_summary: { margin: 1, total_fee: 2 },
    metrics: { account_summary: { margin: 3 } },
  }
  // The margin of 3 from the metrics wins over the 1 on the run, while the fee, found only on the
  // run, is kept.
  expect(accountFigures(run).map(({ label, value }) => label + value)).toEqual(['市值—', '保证金¥3.00', '手续费¥2.00'])
})

// Pages hold 5 rows here, so offset 10 is page 3. Without a total, a full page of 5 suggests
// another one and a page of 4 does not.
it.each([
  [{ total: 23 }, 0, [1, 2, 3, 4, 5], true],
  [{ total: 100 }, 10, [1, 2, 3, 4, null, 20], true],
  [{ total: 100 }, 45, [1, null, 9, 10, 11, null, 20], true],
  [{ total: 100 }, 95, [1, null, 19, 20], false],
  [{ items: [1, 2, 3, 4, 5] }, 5, [2], true],
  [{ items: [1, 2, 3, 4] }, 5, [2], false],
])('pages %j at %i', (page, offset, pages, hasNext) => {
  expect(pagingOf(page, offset, 5)).toMatchObject({ pages, hasNext })
})

it('takes dividends from a summary page of its own run only', () => {
  // The second entry has no symbol and must be dropped.
  const summary = { cash_dividends: [{ symbol: '600000.SH' }, { amount: 1 }] }
  for (const rows of [{ data: summary }, { rows: [summary] }, { items: [summary] }]) {
    const page = { run_id: 'r1', field: 'account_summary', ...rows }
    // A page of another run gives null, which is distinct from an empty list of dividends.
    expect([dividendsFromPage(page, 'r1'), dividendsFromPage(page, 'r2')]).toEqual([[{ symbol: '600000.SH' }], null])
  }
})
