/*
 * Checks the result models from raw input to shown text: runs, pages and log entries go in as
 * plain objects, and cards, rows or previews come out. Nothing is rendered or fetched. Most
 * expectations compare finished texts, so rounding, signs, labels and order are all pinned at
 * once, and a changed label or decimal count breaks them on purpose. The inputs are often
 * incomplete or of the wrong kind, because the readers must give a dash or an empty list instead
 * of throwing.
 */
import { describe, expect, it } from 'vitest'
import { assetPreview } from './assetPreview'
import { factorChartLeaves } from './factor/factorChartPayload'
import { factorDataRows, groupReturnRows, latestFactorValueRows } from './factor/factorTables'
import { normalizeLogEntry } from './logLines'
import type { MetricCard } from './metricCard'
import { researchMetricCards } from './metricCards'
import { resultPageHasMore, resultPageRows, resultRows } from './resultPages'
import { isRestorableRun, mergeRunAttempt, runKey } from './runIdentity'

/**
 * Joins the cards in their given order, so a comparison with this text also fails when a card
 * moves, appears or goes missing.
 */
const line = (cards: { label: string; value: string }[]) => cards.map(card => `${card.label} ${card.value}`).join(' · ')
const card = (cards: MetricCard[], key: string) => cards.find(one => one.key === key)

describe('metric cards', () => {
  it('lists the figures of a backtest', () => {
    // Returns and drawdowns are ratios, so 0.1234 must read 12.34%, while the sharpe of 1.456 is a
    // plain number rounded to 1.46.
    const metrics = {
      total_return: 0.1234,
      annual_return: 0.2567,
      max_drawdown: -0.0831,
      sharpe: 1.456,
      trade_count: 37,
      final_equity: 1123400,
      cash_dividend_total: 1250.5,
      benchmark_return: 0.051,
      benchmark_return_year: 0.1034,
      sortino: 2.01,
      kama_ratio: 3.089,
      risk_free_rate: 0.02,
      volatility: 0.005,
    }
    const cards = researchMetricCards('strategy', { market: 'stock', status: 'succeeded', metrics })
    expect(line(cards)).toBe(
      '总收益 12.34% · 年化收益 25.67% · 最大回撤 -8.31% · 夏普比率 1.46 · 交易笔数 37 · 最终权益 ¥1,123,400.00 · ' +
        '现金分红 ¥1,250.50 · 基准收益 5.10% · 基准年化收益 10.34% · 索提诺比率 2.01 · 卡玛比率 3.09',
    )
    // The risk-free rate and the volatility have no card of their own; they surface only in the
    // help of the sharpe.
    expect(card(cards, 'sharpe')?.help).toContain('越好。 本次回测采用 2.00% 的年化收益门槛。 本次年化波动率为 0.50%，')
  })

  it('reads a live backtest from wherever its figures are, and skips what is no number', () => {
    // The figures are scattered on purpose: the return stands under a shorter name, the drawdown
    // is a text, and the equity is found only in the preview.
    const run = {
      status: 'Running',
      market: 'stock',
      equity: [1, 2],
      metrics: { return: -1e-7, sharpe: 'NaN', max_drawdown: '0.2', cash_dividend_total: '12' },
      performance_preview: { final_equity: -5 },
    }
    const cards = researchMetricCards('strategy', run)
    // One card fewer than the eleven of the finished backtest above.
    expect(cards).toHaveLength(10)
    // A loss of 1e-7 rounds to zero but keeps its minus and its negative tone.
    expect(card(cards, 'total_return')).toMatchObject({ value: '-0.00%', tone: 'negative' })
    expect(card(cards, 'max_drawdown')).toMatchObject({ value: '20.00%', tone: 'negative' })
    expect(card(cards, 'sharpe')).toMatchObject({ value: '—', tone: 'neutral' })
    expect(card(cards, 'final_equity')).toMatchObject({ label: '当前权益', value: '-¥5.00', tone: 'neutral' })
  })

  // Without a `group_number` five groups are assumed, so `group_5` is the top one. The figures mix
  // texts, percentages and ratios to exercise all readers.
  const by_key = {
    group_1: { sharpeRatio: '0.5', maxDrawdown: 0.3 },
    group_5: { sharpeRatio: '1.2345', annualizedReturn: '25.6%', maxDrawdown: '-8.3%' },
  }

  it('completes the figures of an analysis from its top group', () => {
    const metrics = { IC_mean: 0.0321, rank_ic_mean: 0.0456789, t_stat: 2.4, monotonicity: 0.95 }
    // The run has no sharpe, annual return or drawdown of its own, so those three must come from
    // `group_5`. The Rank IC is cut to four decimals: 0.0456789 gives 0.0457.
    const run = { metrics, performance_preview: { total_return: '12.3%' }, group_return_summary: { by_key } }
    expect(line(researchMetricCards('factor', run))).toBe(
      '因子收益 12.30% · 夏普比率 1.2345 · 年化收益 25.60% · 最高组最大回撤 -8.3% · IC 均值 0.0321 · Rank IC 0.0457 · ' +
        'IC 标准差 — · IC IR — · 信息比率 — · P(IC < -0.02) — · P(IC > 0.02) — · t 统计量 2.4 · p 值 — · 单调性 0.95',
    )
  })

  it.each([
    ['stock', 'source', '最高组最大回撤 -8.3%'],
    ['stock', 'selected', '最大回撤 30%'],
    ['future', 'selected', '最大回撤（百分点） 30'],
  ] as const)('takes the drawdown of a reversed %s factor in the mode %s', (market, factorDrawdownMode, text) => {
    // A direction of -1 selects `group_1`, hence the sharpe of 0.5 in every case. The mode moves
    // only the drawdown: "source" stays with the -8.3% of `group_5`, "selected" takes the 0.3 of
    // `group_1`. Futures state that as 30 points.
    const run = { market, params: { factor_direction: -1 }, group_return_summary: { by_key } }
    const cards = researchMetricCards('factor', run, { factorDrawdownMode })
    // Picks the cards by position, which works because their order is fixed.
    expect(line([cards[1], cards[3]])).toBe(`夏普比率 0.5 · ${text}`)
  })

  // Each member is of a wrong kind, and a run may be no object at all. The set collapses to one
  // dash only if not a single card shows a figure.
  it.each([null, 'text', { metrics: [1], factor_data: [null, 3], group_return_summary: 7, params: 'x' }])(
    'shows only dashes for %j',
    run => {
      const cards = [...researchMetricCards('factor', run), ...researchMetricCards('strategy', run)]
      expect(new Set(cards.map(one => one.value))).toEqual(new Set(['—']))
    },
  )
})

describe('the tables and charts of an analysis', () => {
  it('shows the same Rank IC in the card and in the table', () => {
    // The run's own mean and its indicator row disagree, so the test shows which wins: the mean,
    // with its minus kept although it rounds to zero.
    const run = {
      metrics: { rank_ic_mean: -0.00001 },
      factor_data: [{ indicator: 'factor.series.Rank_IC', factor1: 0.5 }],
    }
    expect(card(researchMetricCards('factor', run), 'Rank_IC')).toMatchObject({ value: '-0.0000', tone: 'neutral' })
    expect(factorDataRows(run)).toEqual([{ indicator: 'factor.series.Rank_IC', factor1: '-0.0000' }])
    // Without any indicator rows, one is made for the Rank IC alone.
    expect(factorDataRows({ ...run, factor_data: [] })).toEqual([
      { indicator: 'factor.series.Rank_IC', factor_value: '-0.0000' },
    ])
  })

  it('orders and names the groups, and restates the drawdowns of futures', () => {
    // "gone" is listed in the order but has no group, so it must be left out. The empty
    // `long_short` still gets a row, named after its key.
    const by_key = { group_1: { group: 'group_1', maxDrawdown: '5.5%', sharpeRatio: 1 }, long_short: {} }
    const rows = groupReturnRows({ by_key, group_order: ['long_short', 'gone', 'group_1'] }, 'future')
    // Compared as JSON because `toEqual` ignores the order of members, and that order decides the
    // columns.
    expect(JSON.stringify(rows)).toBe(
      '[{"group":"多空组合"},{"group":"分组1","sharpeRatio":1,"maxDrawdownPercentagePoints":"5.5"}]',
    )
  })

  it('calls a value standardized when its raw one stands beside it', () => {
    // The two rows differ in columns: only the one with a raw value has its `value` renamed to
    // standardized.
    expect(latestFactorValueRows({ rows: [{ value: 1, raw_value: 2 }, { value: 3 }] })).toEqual([
      { raw_value: 2, standardized_factor_value: 1 },
      { factor_value: 3 },
    ])
  })

  it('finds nested charts', () => {
    // Three shapes at once: dates wrapped in a `data` member, an `option` two levels down, and an
    // empty list that must yield no chart.
    const payload = {
      ic_seq_chart: { x: [{ data: ['a'] }], y: [1] },
      more: { own: { option: { xAxis: {}, series: [] } } },
      list: [],
    }
    expect(factorChartLeaves(payload)).toEqual([
      { key: 'ic_seq_chart', title: 'IC 序列', dates: ['a'], series: [1] },
      { key: 'own', title: 'own', dates: [], series: [] },
    ])
  })
})

describe('the identity of a run', () => {
  it('is its id and its attempt', () => {
    // A null attempt counts as none and falls back to "default".
    expect(runKey({ id: 'r1', attempt: null })).toBe('["r1","default"]')
    // The number 2 and the text "2" name the same attempt, whichever of the two members carries
    // it.
    expect(runKey({ id: 'r1', attempt: 2 })).toBe(runKey({ id: 'r1', attempt_id: '2' }))
  })

  it('lets nothing of an old attempt survive', () => {
    const shown: Record<string, unknown> = { attempt: 1, metrics: {} }
    // The attempt comes from the third argument and differs from the shown one, so the old metrics
    // must vanish. An update that names no attempt, as in the next line, is merged instead.
    expect(mergeRunAttempt(shown, { status: 'queued' }, { attempt: 2 })).toEqual({ status: 'queued', attempt: 2 })
    expect(mergeRunAttempt(shown, { status: 'failed' })).toEqual({ ...shown, status: 'failed' })
  })

  // The restorable baseline, failed on purpose, since a failed run qualifies too. Each case below
  // spoils exactly one condition.
  const run = { factor_id: 'f', status: 'failed', code: 'x', params: { a: 1 } }

  it.each([
    { purpose: 'tuning_candidate' },
    { tuning_id: 't' },
    { factor_id: 'g' },
    { status: 'queued' },
    { code: ' ' },
    { params: {} },
  ])('forbids restoring one with %j', change => {
    // Confirms the baseline first, so that the refusal after it can only come from the change.
    expect(isRestorableRun('factor', run, 'f')).toBe(true)
    expect(isRestorableRun('factor', { ...run, ...change }, 'f')).toBe(false)
  })
})

describe('result pages', () => {
  it('trusts the total over the flag', () => {
    // 20 rows before the page plus 5 on it make 25, which is not below the total, so the flag of
    // true is overruled.
    expect(resultPageHasMore({ total: 25, has_more: true, rows: [1, 2, 3, 4, 5] }, 20)).toBe(false)
    expect(resultPageHasMore({ has_more: true }, 20)).toBe(true)
    expect(resultPageRows({ field: 'account_summary', value: { margin: 0 } })).toEqual([{ margin: 0 }])
  })

  it('gives every row the same columns', () => {
    // The null entry must still become a row with the full set of columns.
    const trades = resultRows('trades', [{ ts: '2024-01-02', side: 'sell', qty: 1 }, null])
    expect(trades[0]).toMatchObject({ display_ts: '2024/01/02', direction: '卖出', quantity: 1 })
    expect(Object.keys(trades[1]).join()).toBe('display_ts,symbol,direction,price,quantity,fee,note')
    // One trade with an `order_id`, even of 0, gives the column to all rows, including the first,
    // which has none.
    expect(resultRows('trades', [{}, { order_id: 0 }])[0]).toHaveProperty('order_id')
    // A profit of 0 has to survive as a figure. The name and the trade count are undefined in this
    // row, and `toEqual` passes over such members.
    expect(resultRows('symbol_performance', [{ code: 'RB', side: 'mixed', pnl: 0 }], 'future')).toEqual([
      { symbol: 'RB', direction: '多空', profit: 0 },
    ])
  })

  // Each expected text is time, level and message joined by bars. The cases cover both bracket
  // orders, an unknown group that leaves the line whole, a level without a message, a JSON line, a
  // record whose `ts` beats the time in its message, and entries that are no log at all.
  it.each<[unknown, string]>([
    ['2024-01-02 09:30:00 [INFO] bought', '2024/01/02 09:30:00|INFO|bought'],
    ['[2024-01-02 09:30:00] [warning] low', '2024/01/02 09:30:00|WARN|low'],
    ['2024-01-02 09:30:00 [abc] text', '—|—|2024-01-02 09:30:00 [abc] text'],
    ['[INFO] [abc] text', '—|INFO|[abc] text'],
    ['[ERROR]', '—|ERROR|[ERROR]'],
    ['{"msg":"hi","level":"debug"}', '—|DEBUG|hi'],
    [{ ts: '2024-01-03', message: '2024-01-02 09:30:00 [INFO] a' }, '2024/01/03|INFO|a'],
    [{ a: 1 }, '—|—|{"a":1}'],
    [7, '—|—|7'],
  ])('reads the log entry %j', (entry, row) => {
    // Relies on the order in which the row's members are created.
    expect(Object.values(normalizeLogEntry(entry)).join('|')).toBe(row)
  })
})

describe('the preview of an asset', () => {
  const itemWith = (performance_preview: object) => ({
    latest_successful_run: { performance_preview, metrics: { sharpe: 1.5 } },
  })

  it('tells why there is none', () => {
    // With no successful run the preview has to explain itself through the latest one; it counts
    // as positive, as there is no loss to show.
    const preview = assetPreview({ latest_run: { status: 'queued' }, latest_successful_run: null }, 'strategy')
    expect(preview).toMatchObject({
      successful: false,
      positive: true,
      latestStatus: '最近回测：排队中',
      empty: '运行中，等待成功结果',
    })
    expect(line(preview.metrics)).toBe('总收益 — · 夏普比率 — · 最大回撤 —')
  })

  it('writes the figures of factors and of strategies each in their way', () => {
    // -12.5 is a ratio, hence -1250%. The sharpe comes from the metrics beside the preview. The
    // padded drawdown text is shown for a factor but gives a dash for a strategy.
    const item = itemWith({ return: -12.5, max_drawdown: ' 8.3% ' })
    expect(line(assetPreview(item, 'factor').metrics)).toBe('因子收益 -1250.00% · 最大回撤 8.3%')
    expect(line(assetPreview(item, 'strategy').metrics)).toBe('总收益 -1,250% · 夏普比率 1.5 · 最大回撤 —')
  })

  it('draws the end of a curve, and none that has a hole', () => {
    // Sixty falling points, of which the last 48 are kept: the first one left is index 12, with
    // the value -12.
    const falling = assetPreview(
      itemWith({ curve: Array.from({ length: 60 }, (_, index) => ({ v: -index })) }),
      'factor',
    )
    expect([falling.curve.length, falling.curve[0], falling.positive]).toEqual([48, -12, false])
    // A single null discards the whole curve, so that no line is drawn across a gap.
    expect(assetPreview(itemWith({ curve: [1, 2, null] }), 'factor')).toMatchObject({
      curve: [],
      empty: '暂无收益曲线',
    })
  })
})
