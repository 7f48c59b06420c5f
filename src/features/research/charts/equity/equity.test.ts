/*
 * Follows a strategy's equity data from merging to the finished picture. Fetched, earlier and live
 * data are merged for a run first; the option is then built from such a chart, the run, a width
 * and a theme, and the tests read its series, tooltip, axes and margins. The axis model is taken
 * back out of a built option, so the label tests build one first. The last test covers the
 * report's chart, which places both curves on a shared list of days. Dates without a zone are
 * expected to mean midnight at +08:00.
 */
import { describe, expect, it, vi } from 'vitest'
import { chartPalette } from '@/components/colors/chartPalette'
import { equityAxisRanges } from './equityAxes'
import { equityChartModel, strategyEquityOption } from './equityOption'
import { mergeStrategyChart } from './mergeStrategyChart'
import { strategyEquityCharts } from './reportChart'

/**
 * The mock below is lifted above the imports, so the constant it uses must be lifted with it.
 * Every character counts 0.8 em, which makes label widths a matter of length: 12.25 × 0.8 = 9.8 px
 * each.
 */
const FONT_EMS = vi.hoisted(() => 0.8)
vi.mock('@/platform/pictures/textWidth', () => ({ textEms: (text: string) => FONT_EMS * text.length }))

/**
 * Takes days of one digit only, like `midnight`.
 */
const point = (day: number, equity: unknown, more = {}) => ({ ts: `2024-01-0${day}`, equity, ...more })
/**
 * The fixed offset keeps the expected instants the same in whatever time zone the tests run.
 */
const midnight = (day: number) => Date.parse(`2024-01-0${day}T00:00:00+08:00`)
/**
 * `more` replaces whole top-level entries: `parameters: null` takes the balance of 1000 away
 * altogether.
 */
const aRun = (more = {}) => ({
  id: 'r',
  status: 'succeeded',
  parameters: { backtest: { init_balance: 1000 } },
  ...more,
})
const range = { from: '2024-01-02', to: '2024-01-05' }

describe('merging', () => {
  it('lets live points replace fetched ones of the same instant, inside the fetched range', () => {
    // Three spellings of a live point. The first replaces the fetched 5 of the same midnight by 7,
    // the second lies after the range's end, and the third has no readable time. Only the first
    // survives, between the sorted fetched and earlier points.
    const equity = [[midnight(5), '7'], { date: '2024-01-08', v: 8 }, { time: 'soon', value: 9 }]
    const run = aRun({ status: 'running', equity, live_windows: { equity: { total: 40 } } })
    expect(
      mergeStrategyChart(run, { range, points: [point(5, 5), point(2, 2)] }, { points: [point(3, 3)] }),
    ).toMatchObject({
      points: [point(2, 2), point(3, 3), { ts: midnight(5), equity: 7 }],
      total_count: 40,
      complete: false,
    })
  })

  // The third argument of the merge is the chart shown so far. Its point stays as long as the
  // fetched answer is an unfinished page of the same range or belongs to another run. A different
  // range or a complete page replaces it, even with nothing.
  it.each([
    ['an empty page of the same range', { range }, [point(2, 1)]],
    ['the same range written otherwise', { range: { from: midnight(2), to: '20240105' } }, [point(2, 1)]],
    ['a chart of another run', { run_id: 'other', points: [point(3, 9)] }, [point(2, 1)]],
    ['another range', { range: { ...range, to: '2024-01-04' } }, []],
    ['a complete page', { range, complete: true }, []],
  ])('a finished run that gets %s shows %j', (_, fetched, points) => {
    const merged = mergeStrategyChart(aRun(), { points: [], ...fetched }, { range, points: [point(2, 1)] })
    expect(merged?.points).toEqual(points)
  })

  it.each([
    ['running', false, 'preview'],
    ['succeeded', false, 'fetched'],
    ['running', true, 'fetched'],
  ])('a %s run with complete = %s takes the trade day of the %s', (status, complete, from) => {
    // Preview and fetched data describe the same day, one by an instant and one by a date, so
    // exactly one entry may remain. The preview wins only while the run goes on and the fetched
    // data is incomplete.
    const run = aRun({ status, performance_preview: { trade_days: [{ ts: '2024-01-02 15:00', from: 'preview' }] } })
    const merged = mergeStrategyChart(run, { complete, trade_days: [{ day: '2024-01-02', from: 'fetched' }] }, null)
    expect(merged?.trade_days).toMatchObject([{ from }])
  })
})

describe('the option', () => {
  // Three more than the eight that the tooltip lists.
  const trades = Array.from({ length: 11 }, () => ({ symbol: '600519', side: 'BUY', fill_price: '1234.505', qty: 100 }))
  const chart = {
    points: [point(2, 1000), point(3, 1100), point(4, 'NaN'), point(5, 900, { break_before: true })],
    benchmark: { symbol: 'csi300', points: [point(3, 990)] },
    trade_days: [{ day: '2024-01-03', equity: 1100, buy_count: '6', sell_count: 5, trades }],
  }

  function tooltipLines(run: object, day: number) {
    const option = strategyEquityOption(chart, run, 560)
    // Hands over each series at one instant with the amount 0, so the amounts in the expected text
    // can only come from the chart's own data.
    const items = option.series.map(({ id }) => ({ seriesId: id, value: [midnight(day), 0] }))
    return option.tooltip.formatter.canvasFormatter(items).split('\n')
  }

  it('breaks the line at gaps, marks each trade day once and shows a lone point', () => {
    const { series } = strategyEquityOption(chart, aRun(), 560)
    expect(series.map(({ data }) => data.map(([, equity]) => equity))).toEqual([
      [1000, 1100, null, null, 900],
      [],
      [],
      [1100],
      [990],
    ])
    // A line through a single point draws nothing, so its symbol has to show.
    expect(series[4]).toMatchObject({ name: '沪深 300', showSymbol: true })
  })

  it('tells the profit, the first eight trades and the benchmark', () => {
    // Both returns are measured against the balance of 1000: 1100 is +10%, and the benchmark's 990
    // is −1%, although it is the benchmark's first point.
    expect(tooltipLines(aRun(), 3)).toEqual([
      '{title|2024/01/03 00:00:00}',
      '{label|账户净值}{value|¥1,100.00}',
      '{label|盈亏金额}{positive|+¥100.00}',
      '{label|策略收益率}{positive|+10%}',
      '{title|当日交易：}{positive|买入 6 笔} · {negative|卖出 5 笔}',
      ...Array(8).fill('{trade|600519} {positive|买入} {trade|¥1,234.505 × 100}'),
      '{note|另有 3 笔}',
      '{label|沪深 300 收益率}{value|-1%}',
    ])
  })

  it('has no benchmark for futures, and no return without a balance', () => {
    // The chart still holds a benchmark, but the market keeps it out of the legend. Without a
    // balance, profit and return are shown as a dash, not as zero.
    const run = aRun({ market: 'future', parameters: null })
    const option = strategyEquityOption(chart, run, 560)
    expect(option.legend.data).toEqual(['账户净值'])
    expect(option.yAxis[1].axisLabel.formatter(5)).toBe('—')
    expect(tooltipLines(run, 5).slice(2)).toEqual(['{label|盈亏金额}{value|—}', '{label|盈亏比例}{value|—}'])
  })

  it('tells no loss where only rounding moves the equity', () => {
    // The difference of about 1e-13 must give neither a minus sign nor the colour of a loss.
    const points = [point(2, 1000), point(3, 999.9999999999999)]
    const { series, tooltip } = strategyEquityOption({ points }, aRun(), 560)
    const text = tooltip.formatter.canvasFormatter([{ seriesId: series[0].id, value: [midnight(3), 0] }])
    expect(text.split('\n').slice(2)).toEqual(['{label|盈亏金额}{value|¥0.00}', '{label|盈亏比例}{value|0%}'])
  })

  it('writes trades readably in the dark theme', () => {
    const { formatter } = strategyEquityOption(chart, aRun(), 560, 'dark').tooltip
    expect(formatter.canvasRich?.trade.color).toBe(chartPalette('dark').tooltipText)
  })

  it('gives both axes the same ends, and none to an empty chart', () => {
    const ends = (merged: unknown) =>
      strategyEquityOption(merged, aRun(), 560).yAxis.flatMap(({ min, max }) => [min, max])
    // The axis of returns has its ends in money too, and only its labels turn them into percent.
    // Equal ends are what lets both axes share their grid lines.
    expect(ends(chart)).toEqual([850, 1150, 850, 1150])
    expect(ends(null)).toEqual([null, null, null, null])
  })

  // Labels count in units of 10,000, and the range decides the decimals: 1,504,000 is 150.4 and
  // becomes 150 on a range of a million, while 1,001,400 keeps its 100.1 on a range of 5,000. The
  // last row must not write a minus before a rounded zero.
  it.each([
    [1_000_000, 2_000_000, 1_504_000, '150'],
    [1_000_000, 1_005_000, 1_001_400, '100.1'],
    [1_000_000, 1_000_000, 1_000_010, '100.001'],
    [-50_000, 50_000, -1, '0'],
  ])('between %d and %d writes %d as %s', (low, high, yuan, label) => {
    const model = equityChartModel(strategyEquityOption(chart, aRun(), 560))!
    const [equity, returns] = equityAxisRanges(model, [
      [low, high],
      [0, 0.01],
    ])
    expect(equity.axisLabel.formatter(yuan)).toBe(label)
    // With a balance of 1000, 13,345 is 13.345 times the start, a gain of 1,234.50%.
    expect([13_345, 1000.0123, NaN].map(returns.axisLabel.formatter)).toEqual(['1,234.50%', '0.0012%', '—'])
  })
})

it('reaches the last minute of a run whose extent only names days', () => {
  const points = ['2024-01-02 09:31', '2024-01-04 15:00'].map(ts => ({ ts, equity: 1 }))
  const axisFor = (extent: object) => strategyEquityOption({ points, extent }, aRun(), 560).xAxis
  const days = { from: '2024-01-02', to: '2024-01-04' }
  // The extent's end means the start of that day, before the last point at 15:00, so the point
  // sets the end. One day later the extent reaches further and counts.
  expect(axisFor(days)).toMatchObject({ min: midnight(2), max: Date.parse('2024-01-04T15:00:00+08:00') })
  expect(axisFor({ ...days, to: '2024-01-05' })).toMatchObject({ max: midnight(5) })
})

it('makes room for long labels on the equity axis', () => {
  const leftMargin = (...amounts: number[]) =>
    strategyEquityOption({ points: amounts.map((equity, ts) => ({ ts, equity })) }, {}, 390).grid.left
  // 52 is the least margin. The other pair differs by only 500 in 100 million, so its labels need
  // all leading digits and decimals as well.
  expect(leftMargin(1_000_000, 1_500_000)).toBe(52)
  expect(leftMargin(100_000_000, 100_000_500)).toBeGreaterThan(60)
})

it('makes room for returns in a wide font at the largest size', () => {
  const points = [1, 2.1].map((share, ts) => ({ ts, equity: 1_000_000 * share }))
  const run = { parameters: { backtest: { init_balance: 1_000_000 } } }
  const { right } = strategyEquityOption({ points }, run, 390).grid
  // The highest return is 110%, so the axis is labelled up to 120.00%: seven characters of 9.8 px
  // and the gap of 8 make 76.6 px.
  expect(right).toBeGreaterThanOrEqual(8 + 12.25 * FONT_EMS * '120.00%'.length)
})

it('the report keeps both curves whole, however their times are written', () => {
  // The benchmark's first time is midnight of 2 January at +08:00. Missing days are filled in
  // evenly between neighbours: 110 between 100 and 120, and 100 and 110 between 90 and 120. The
  // trade day supplies 125 for the 5th, but its 1 does not displace the point of the 6th. Nothing
  // is carried past the last amount, so the 7th stays empty.
  const [{ option }] = strategyEquityCharts(
    {
      points: [point(2, 100), { ts: midnight(4), equity: 120 }, point(6, 140), point(7, null)],
      benchmark: { points: [{ ts: '2024-01-01T16:00:00Z', equity: 100 }, point(3, 90), point(6, 120)] },
      trade_days: [
        { day: '2024-01-05', equity: 125 },
        { ts: '20240106', equity: 1 },
      ],
    },
    aRun(),
  )
  expect(option.xAxis.data).toEqual([2, 3, 4, 5, 6, 7].map(day => `2024-01-0${day}`))
  expect(option.series.map(({ name, data }) => [name, data])).toEqual([
    ['策略权益', [100, 110, 120, 125, 140, null]],
    ['基准权益', [100, 90, 100, 110, 120, null]],
  ])
})
