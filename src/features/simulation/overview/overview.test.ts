/*
 * Checks the figures behind the overview as plain function calls, with no component mounted. The
 * indicator and exposure cases reduce their rows to text by label and compare just the labels that
 * matter to the case. The curve cases send raw points through normalizeMinuteEquity, while the
 * tooltip cases hand a finished series to minuteEquityChartOption and call the formatter it
 * returns.
 */
import { describe, expect, it } from 'vitest'
import { accountKpiRows } from './accountKpiRows'
import { exposureRows } from './exposureRows'
import type { Figure } from './figure'
import { minuteEquityChartOption } from './minuteChartOption'
import { normalizeMinuteEquity } from './minuteSeries'

const byLabel = (rows: Figure[]) => Object.fromEntries(rows.map(row => [row.label, `${row.text} ${row.note}`.trim()]))

describe('the indicators', () => {
  const settled = {
    performance: { total_return: 0.08, max_drawdown: -0.02, current_drawdown: -0.0005, trading_days: 4 },
    daily: [{ date: '20250303', ret: 0.1 }],
    drawdowns: [
      { depth: -0.01, trough_date: '2025-03-01' },
      { depth: -0.02, trough_date: '2025-03-05' },
    ],
    insufficient: { annual_return: { need: 60, have: 4 } },
  }

  // The gaps for total_return and current_drawdown must not blank these rows, whereas
  // annual_return still reports its own gap. The drawdown of -4.55% is 1.05 / 1.10 − 1: the one
  // daily return of 0.1 lifts the net value to 1.10, and the live equity stands at 1.05.
  it('are live where the equity tells them, however short the history', () => {
    const gap = { need: 2, have: 1 }
    const short = { ...settled, insufficient: { ...settled.insufficient, total_return: gap, current_drawdown: gap } }
    const funds = { totalValue: 1_050_000, holdingPnlOpen: -12_000, holdingPnl: 1 }
    expect(byLabel(accountKpiRows(short, funds, 1_000_000, 'future'))).toMatchObject({
      单位净值: '1.0500 权益 ÷ 本金',
      累计收益率: '5.00% 成立以来 · 实时',
      累计收益: '50,000 权益 − 本金',
      年化收益: '数据不足 需 60 日 · 当前 4 日',
      最大回撤: '-4.55% 实时谷底',
      当前回撤: '-4.55% 水下运行中 · 实时',
      浮动盈亏: '-12,000 持仓实时',
    })
  })

  // A live equity of 5 has nothing to be measured against here, so 1.0800 comes from the settled
  // total_return of 0.08. The trough date belongs to the deeper of the two drawdowns.
  it('are the settled ones without a principal', () => {
    expect(byLabel(accountKpiRows(settled, { totalValue: 5 }, null, 'stock'))).toMatchObject({
      单位净值: '1.0800 4 个交易日',
      累计收益: '— 成立以来',
      最大回撤: '-2.00% 谷底 2025-03-05',
      当前回撤: '-0.05% 接近新高 · 结算',
    })
    expect(byLabel(accountKpiRows({}, {}, null, 'stock')).当前回撤).toBe('—')
  })
})

it('works out the exposure of either market', () => {
  // The text '100' has to count as a number: four equal shares give 4 × 0.25² = 0.25, while three
  // would give 0.33. The sellable value is 5 × 100 × 2 = 1,000.
  const positions = [100, -100, '100', 100, 0].map(marketValue => ({ marketValue, availVolume: 100, lastPrice: 2 }))
  const funds = { totalProfit: 200, marginRatio: 1.2, contractLeverage: 3, buyMarketValue: 300, sellMarketValue: 100 }
  expect(byLabel(exposureRows(funds, positions, 'future'))).toMatchObject({
    保证金占用率: '120.00% 超 100%',
    杠杆倍数: '3×',
    净敞口率: '100.00%',
    '品种集中度 HHI': '0.25',
  })
  expect(byLabel(exposureRows({ totalValue: 0, availableFunds: 5 }, positions, 'stock'))).toMatchObject({
    现金比例: '—',
    'T+1 可卖市值': '1,000.00',
  })
  expect(byLabel(exposureRows({}, [], 'stock'))).toMatchObject({ 个股集中度: '—', 'T+1 可卖市值': '—' })
})

describe('the minute curve', () => {
  // 7 March 2025 is a Friday.
  it.each([
    ['a morning follows its night', '05 1400,05 2100,06 30,06 9:30', '05T21:00 06T00:30 06T09:30'],
    ['an evening starts a new day', '06 930,06 2000,06 21:30:00', '06T20:00 06T21:30'],
    ['Monday follows Friday night', '07 1400,07 2100,10 930', '07T21:00 10T09:30'],
    ['also one past midnight', '07 1400,07 2100,08 130,08 300,09 1000,10 200,10 930', '07T21:00 08T01:30 10T09:30'],
    ['what is no time is left out', '06 2400,06 960,06 ,06 9:30:15,32 930,06 0930,06 930', '06T09:30'],
  ])('%s', (_, given, expected) => {
    const points = given
      .split(',')
      .map(text => ({ date: `202503${text.slice(0, 2)}`, minute: text.slice(3), totalValue: 1 }))
    // Reversed, so that the expected order can come only from the sorting inside. In the last case
    // "0930" and "930" also have to merge into one point.
    const series = normalizeMinuteEquity(points.reverse())
    expect(series.map(([time]) => time.slice(8, 16)).join(' ')).toBe(expected)
  })

  it.each([
    [1000, 1, /2025\/03\/06 09:31:00.*¥999\.50.*¥-0\.50.*-0\.05%/],
    [1000, 0, /¥1,200\.00.*\+¥200\.00.*\+20\.00%/],
    [null, 0, />¥0\.00.*>0\.00%/],
  ])('counts from the principal %s in the tooltip of point %s', (principal, dataIndex, expected) => {
    const { tooltip } = minuteEquityChartOption(
      [
        ['2025-03-06T09:30:00', 1200],
        ['2025-03-06T09:31:00', 999.5],
      ],
      principal,
      'light',
    )
    expect((tooltip as { formatter(params: unknown): string }).formatter([{ dataIndex }])).toMatch(expected)
  })
})
