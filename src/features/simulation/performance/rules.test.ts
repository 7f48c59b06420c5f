import { describe, expect, it } from 'vitest'
import { describeAttribution } from './attribution'
import { buildMonthCalendar, deriveCalendarReturns, type DataCell } from './calendar/monthCalendar'
import { dailyReportRow } from './reports/reportColumns'

function monthOf(monthKey: string, returns: number[]) {
  const points = returns.map((ret, index) => ({ date: `${monthKey}0${index + 3}`, ret }))
  const calendar = buildMonthCalendar(monthKey, points)!
  return { ...calendar, days: calendar.cells.filter((cell): cell is DataCell => cell.kind === 'data') }
}

describe('the month calendar', () => {
  it.each([
    ['202506', 6, 30],
    ['202509', 0, 30],
    ['202402', 3, 29],
  ])('begins the weeks of %s on Monday', (monthKey, blanks, dayCount) => {
    const { cells } = monthOf(monthKey, [0.01])
    expect([cells.filter(cell => cell.kind === 'void').length, cells.length]).toEqual([blanks, blanks + dayCount])
    expect(cells.slice(18, 22).map(cell => cell.kind === 'off' && cell.weekend)).toEqual([false, true, true, false])
  })

  it('marks the days that stand out, and counts a flat day as a loss', () => {
    const { title, summary, days } = monthOf('202503', [0.03, 0.01, -0.02, 0])
    expect(title).toBe('2025 年 3 月')
    expect(summary).toBe('盈利 2 天 / 亏损 2 天 · 胜率 50.0% · 最佳 +3.00% (3日) · 最差 -2.00% (5日)')
    expect(days.map(({ emo, badge, alpha }) => [emo, badge, alpha.toFixed(2)])).toEqual([
      ['🚀', 'best', '0.42'],
      ['', undefined, '0.20'],
      ['🐻', 'worst', '0.34'],
      ['', undefined, '0.06'],
    ])
    expect(monthOf('202503', [-0.01]).days).toMatchObject([{ date: '2025-03-03', badge: 'best' }])
  })

  it('is absent for a month without returns, or for no month', () => {
    const points = [
      { date: '2025-02-30', ret: 0.1 },
      { date: '2025-02-03', ret: null },
      { date: '20251301', ret: 0.1 },
    ]
    expect(['202502', '202513', ''].map(month => buildMonthCalendar(month, points))).toEqual([null, null, null])
  })

  it('works out the returns that the gateway leaves out', () => {
    const rows = [
      { dailyPnl: 100, totalValue: 10100 },
      { daily_pnl: -202, total_value: '9898' },
      { returnRate: 0.5, dailyPnl: 1, totalValue: 0 },
      { dailyPnl: 5, totalValue: 5 },
    ]
    expect(deriveCalendarReturns(rows).map(day => day.ret)).toEqual([0.01, -0.02, 0.5, null])
  })
})

it('draws the attribution from the centre line, and sums it', () => {
  const symbolAttribution = [
    { symbol: 'AU', count: 20, cost: 10, pnl: 300 },
    { symbol: 'RB', pnl: -150 },
    { pnl: null },
  ]
  const { lines, total } = describeAttribution({ symbolAttribution }, false)
  expect(lines).toMatchObject([
    { text: '+300', bar: { left: '50%', width: '50%' }, title: 'AU · 20 笔 · 手续费 10' },
    { text: '-150', bar: { right: '50%', width: '25%' }, title: 'RB · 0 笔 · 手续费 —' },
    { symbol: '-', text: '—', bar: { width: '0%' } },
  ])
  expect(total.text).toBe('+150')
  expect(describeAttribution({ symbolAttribution }, true).lines[0].title).toBe('AU · 20 笔 · 手续费不可得')
})

it('lets the first key of a report that is there decide', () => {
  const item = { tradeDate: '20250306', totalValue: '100', total_value: 100, unitNet: null, netValue: 1.05 }
  expect(dailyReportRow(item)).toMatchObject({ date: '2025-03-06', totalValue: null, unitNet: 1.05 })
})
