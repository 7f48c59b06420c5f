/*
 * Follows the metrics from the raw performance record to what is shown: normalized figures,
 * written values, rows with notes and verdicts, graded scales, and the explanation with its place
 * on the screen. Most cases go through the real glossary, so a changed mark or domain there can
 * fail a test here. The row tests share one normalized record and differ in the flag they pass to
 * the row builders.
 */
import { describe, expect, it } from 'vitest'
import { glossaryEntry, MetricGlossary, sanitizeGlossaryHtml } from './glossary/glossary'
import { metricGrade, scaleBands, scaleMarkText, scalePosition } from './grades'
import { formatMetricValue, formatSignedPercent, signedMoney } from './metricFormat'
import { compoundNavSeries } from './navSeries'
import { normalizePerformance } from './performanceRecord'
import { placeMetricPopover } from './popover/placement'
import {
  executionQualityRows,
  metricValueText,
  metricVerdict,
  riskAdjustedRows,
  toMetricInfo,
  tradeQualityRows,
  type PerformanceMetricRow,
} from './qualityRows'

/**
 * Throws for a metric without an entry or a scale, so use it only for metrics that have both.
 */
const scaleOf = (metric: string) => glossaryEntry(metric)!.scale!
/**
 * Empty parts drop out, so the text after the second bar may be a note or, where there is none,
 * the verdict.
 */
const shown = (rows: PerformanceMetricRow[]) =>
  rows.map(row => [row.label, metricValueText(row), row.note, metricVerdict(row)].filter(Boolean).join('|'))

describe('the performance record', () => {
  it('takes the first usable figure, from the metrics before those of the account', () => {
    const { performance } = normalizePerformance({
      performance: { sharpeRatio: '1.25', total_return: '', totalReturn: true, totalReturnRate: 0.1 },
      accountMetrics: { sharpeRatio: 2, maxDrawdown: -0.3, volatility: 0.2 },
    })
    // The empty text and `true` are passed over until totalReturnRate gives 0.1. The account's
    // figures fill gaps, as for max_drawdown, but its volatility is not taken over.
    expect(performance).toMatchObject({ sharpe_ratio: 1.25, total_return: 0.1, max_drawdown: -0.3, volatility: null })
  })

  it('reads parts of the wrong form as empty', () => {
    const record = normalizePerformance({
      daily: {},
      monthly: 'x',
      drawdowns: [null],
      tradeQuality: [],
      insufficient: 1,
    })
    expect(record).toMatchObject({ daily: null, monthly: [], drawdowns: [], tradeQuality: {}, insufficient: {} })
  })

  // The first day halves 1 to 0.5, a drawdown of -0.5 from the starting peak. The return of 1.5 is
  // skipped and counted, the null leaves the value as it is uncounted, and the last day doubles
  // 0.5 back to 1.
  it('compounds from a peak of 1, and sets a return beyond belief aside', () => {
    const daily = [-0.5, 1.5, null, 1].map((ret, index) => ({ date: `2025030${index + 1}`, ret }))
    expect(compoundNavSeries(daily)).toMatchObject({
      nav: [0.5, 0.5, 0.5, 1],
      drawdown: [-0.5, -0.5, -0.5, 0],
      skipped: 1,
    })
  })
})

// 1500 minutes are 1440 for the day and 60 for the hour; the parts that are zero are left out.
// Parts of a minute are cut off, and a negative duration counts as none.
it.each([
  [1500, 'duration', '1天1小时'],
  [61.9, 'duration', '1小时1分钟'],
  [-5, 'duration', '0分钟'],
  [-0, 'money', '0'],
  [1234.5, 'money', '1,234.5'],
  [1234.5, 'int', '1,235'],
  [12, 'days', '12 日'],
  [1.5, 'x', '1.50x'],
  ['3', 'num', null],
] as const)('writes %s as %s', (value, kind, text) => {
  expect(formatMetricValue(value, kind)).toBe(text)
})

it('signs zero as a gain, and nothing as a dash', () => {
  expect([0, -0.0123, null].map(formatSignedPercent)).toEqual(['+0.00%', '-1.23%', '—'])
  expect([0, -150, null].map(signedMoney)).toEqual(['+0', '-150', '—'])
})

describe('the quality rows', () => {
  // The two win rates differ on purpose: win_rate 0.4 goes into the daily row and winRate 0.6 into
  // the row of closed trades, so a mix-up would show.
  const record = normalizePerformance({
    performance: { calmar_ratio: 2.5, win_rate: 0.4, var_95: -0.02 },
    insufficient: { calmar_ratio: { need: 60, have: 4 } },
    tradeQuality: {
      winRate: 0.6,
      winCount: 6,
      closeCount: 10,
      profitFactor: 1.2,
      expectancy: '5',
      grossLoss: 250,
      costErosion: 0.12,
      turnover: 9,
      turnoverAvailable: 1,
    },
    execQuality: { rejectRate: 0, rejectCount: 0, rejectByReason: { 资金不足: 2 }, fillRate: 0.85, filledCount: 38 },
  })

  // The record does hold a calmar_ratio of 2.5, but 4 days of the 60 needed hide it, and its raw
  // value becomes null as well.
  it('withhold a figure from too few days', () => {
    const rows = riskAdjustedRows(record)
    expect(shown(rows)).toEqual(
      expect.arrayContaining(['卡玛比率|数据不足', 'VaR 95%（单日）|-2.00%', '日胜率|40.00%|bad']),
    )
    expect(toMetricInfo(rows[0])).toMatchObject({ rawValue: null, gapHint: '需 60 日 · 当前 4 日' })
  })

  // The expectancy arrives as the text '5' and shows as a dash, so these figures must be numbers
  // already.
  it('count the closed trades, and split their result', () => {
    const rows = tradeQualityRows(record, true)
    expect(shown(rows)).toEqual(
      expect.arrayContaining([
        '胜率|60.00%|6/10 平仓',
        'Profit Factor|1.200|warn',
        '期望值 / 笔|—|10 笔平仓',
        '平均持仓天数|不可得',
      ]),
    )
    // The missing gross profit is a dash, and the gross loss, given as 250, is written as -250.
    expect(toMetricInfo(rows[7]).details?.map(detail => detail.value)).toEqual(['—', '-250'])
  })

  it('show fees and turnover only where they are known', () => {
    // A rate of 0 is a real figure and gets a grade, while the missing cancel rate is a dash.
    // turnoverAvailable is 1 here, which does not count as true.
    expect(shown(executionQualityRows(record, false))).toEqual([
      '拒单率|0.00%|0 笔|good',
      '— 资金不足|2',
      '撤单率|—',
      '成交率|85.00%|good',
      '手续费侵蚀率|12.00%|bad',
      '累计成交额|不可得',
      '日均换手|不可得',
    ])
    // With the flag set, the cost figure needs costAvailable to be true, so the same 0.12 is
    // withheld.
    expect(shown(executionQualityRows(record, true))).toContain('费用侵蚀率|不可得')
    const told = normalizePerformance({
      tradeQuality: { costAvailable: true, costErosion: 0.1, turnoverAvailable: true, turnover: 9 },
    })
    expect(shown(executionQualityRows(told, true))).toEqual(
      expect.arrayContaining(['费用侵蚀率|10.00%|good', '累计成交额|9']),
    )
  })
})

describe('the scales', () => {
  // The marks themselves belong to the better side: a Sharpe ratio of 2 is still good and 1 still
  // a warning. Drawdowns are negative, so -0.15 ranks above -0.25. The last two metrics have a
  // scale but no grade.
  it.each([
    ['sharpe_ratio', [2, 1, 0.99], ['good', 'warn', 'bad']],
    ['marginRatio', [0.7, 1, 1.01], ['good', 'warn', 'bad']],
    ['max_drawdown', [-0.15, -0.25], ['good', 'bad']],
    ['cashRatio', [0.3, 0.31, null], ['good', 'bad', undefined]],
    ['winRate', [0.9], [undefined]],
    ['downside_volatility', [0.1], [undefined]],
  ])('grade %s', (metric, values, grades) => {
    expect(values.map(value => metricGrade(scaleOf(metric), value))).toEqual(grades)
  })

  it('draw the bands in the order of the grades, and a value beyond them at the end', () => {
    const bands = scaleBands(scaleOf('sharpe_ratio')).map(band => Object.values(band).join(' '))
    // Each band is written as grade, left and width. The marks 1 and 2 stand at 50% and 75%, and
    // the three widths add up to 100.
    expect(bands).toEqual(['bad 0 50', 'warn 50 25', 'good 75 25'])
    // The first mark, 3 on a scale from 0 to 12, stands at 25%.
    expect(scaleBands(scaleOf('leverage'))[0]).toEqual({ grade: 'good', left: 0, width: 25 })
    expect(scalePosition(scaleOf('sharpe_ratio'), 5)).toBe(100)
  })

  // Ends of a scale reaching no further than 1.5 are percentages unless its unit is "num", which
  // is why netValue reads 0.8 and not 80%.
  it.each([
    ['total_return', '-30% 50%'],
    ['netValue', '0.8 1.4'],
    ['expectancy', '-8k 4k'],
    ['max_underwater_days', '0 120'],
  ])('label the ends of %s', (metric, ends) => {
    expect(
      scaleOf(metric)
        .domain.map(end => scaleMarkText(end, scaleOf(metric)))
        .join(' '),
    ).toBe(ends)
  })
})

describe('the explanations', () => {
  it('hold no markup that would show as text, and close what they open', () => {
    for (const { what } of Object.values(MetricGlossary)) {
      expect(sanitizeGlossaryHtml(what)).toBe(what)
      // Complete bold pairs and line breaks are taken out first, so a "<" that is left belongs to
      // a tag that was not closed.
      expect(what.replace(/<b>[^<]+<\/b>|<br\/>/g, '')).not.toContain('<')
    }
  })

  it('let only bold and line breaks through', () => {
    // A bold tag with an attribute is escaped like any other, since only the bare form matches.
    // `&lt;` stays, but `&nbsp;` has its ampersand escaped.
    expect(sanitizeGlossaryHtml('<b>a</b><br/><i>&nbsp;&lt;<b onclick=x>')).toBe(
      '<b>a</b><br/>&lt;i>&amp;nbsp;&lt;&lt;b onclick=x>',
    )
  })

  // The label ends at 140 and the box starts 6 pixels on, at 146. At 1120 there is no room on the
  // right, so it ends 6 pixels before the label: 1120 - 6 - 330 = 784. On the phone neither side
  // fits, and it keeps 12 pixels from the edge.
  it.each([
    ['right of the label', 1200, 800, 100, { left: 146, top: 260, width: 330 }],
    ['left of a label at the edge', 1200, 800, 1120, { left: 784 }],
    ['inside a phone', 390, 800, 310, { left: 12 }],
    ['in the middle without a label', 390, 800, undefined, { left: 30, top: 250 }],
    ['no higher than a low window', 390, 300, 20, { top: 12, maxHeight: 276 }],
  ])('open %s', (_, width, height, left, place) => {
    const anchor = left === undefined ? undefined : { left, top: 400, width: 40, height: 20 }
    // 300 is the height of the box. Centred on the label's middle at 410, it starts at 260. In a
    // window just 300 high, 12 pixels above and below leave 276.
    expect(placeMetricPopover({ width, height }, 300, anchor)).toMatchObject(place)
  })
})
