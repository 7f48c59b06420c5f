/*
 * Turns daily returns into the cells and the summary of one month's calendar. Rows that come as
 * P&L and equity first pass through deriveCalendarReturns; buildMonthCalendar then keeps the
 * points of its month, scales their tints to the strongest move and lays them out in weeks.
 * calendarCellStyle makes colours of a finished cell. Nothing is kept between calls, and returns
 * are fractions throughout, so 0.01 is 1%.
 */
import { withDateDashes } from '@/features/research/results/format/researchTime'
import { twoDigits } from '@/utils/text'
import { isFiniteNumber, type UnknownRecord } from '@/utils/values'
import { compactDate } from '../../format/dates'
import { firstFiniteField, formatPercent } from '../../format/numbers'
import { formatSignedPercent } from '../../metrics/metricFormat'
import type { DailyReturnPoint } from '../../metrics/performanceRecord'

export interface DataCell {
  kind: 'data'
  day: number
  date: string
  ret: number
  /** How strongly it is tinted. */
  alpha: number
  emo: string
  badge?: 'best' | 'worst'
}

/** "void" fills the week before the 1st; "off" is a day without a return. */
type CalendarCell = { kind: 'void' } | { kind: 'off'; day: number; weekend: boolean } | DataCell

export interface MonthCalendar {
  title: string
  summary: string
  cells: CalendarCell[]
}

const MAX_ALPHA = 0.42
const MIN_ALPHA = 0.06
/** A day with this share of the month's top gain, or of its deepest loss, gets an emoji. */
const STANDOUT_SHARE = 0.55

/** "YYYYMM" of a month or a date in any of their forms. */
export const monthKeyOf = (date: string) => compactDate(date).slice(0, 6)

/** A row without a return gets its P&L over the equity that the day began with. */
export function deriveCalendarReturns(rows: UnknownRecord[]): DailyReturnPoint[] {
  // Carries the equity from row to row, so the rows have to come oldest first. A row without a
  // total leaves the last known one in place.
  let previousTotal: number | null = null
  return rows.map(row => {
    const total = firstFiniteField(row, 'totalValue', 'total_value')
    const pnl = firstFiniteField(row, 'dailyPnl', 'daily_pnl')
    // With no earlier total, the opening equity is worked back from the row: a P&L of 100 and a
    // total of 10100 give 100 / 10000 = 0.01. The floor of 1 keeps that divisor positive.
    const derived = pnl === null || total === null ? null : pnl / (previousTotal ?? Math.max(1, total - pnl))
    const ret = firstFiniteField(row, 'ret', 'returnRate', 'dailyReturnRate', 'dailyPnlRate') ?? derived
    previousTotal = total ?? previousTotal
    return { date: compactDate(row.date), ret: isFiniteNumber(ret) ? ret : null }
  })
}

function returnsByDay(monthKey: string, dayCount: number, points: readonly DailyReturnPoint[]): Map<number, number> {
  const returns = new Map<number, number>()
  for (const { date, ret } of points) {
    // A date that stops at the month yields an empty text here, thus day 0, which the range check
    // drops. Of two points for one day, the later in the list wins.
    const day = Number(compactDate(date).slice(6, 8))
    if (monthKeyOf(date) === monthKey && day >= 1 && day <= dayCount && ret !== null) returns.set(day, ret)
  }
  return returns
}

/** Weeks begin on Monday. Null for a month without any return. */
export function buildMonthCalendar(monthKey: string, points: readonly DailyReturnPoint[]): MonthCalendar | null {
  if (!/^\d{4}(0[1-9]|1[0-2])$/.test(monthKey)) return null
  const [year, month] = [Number(monthKey.slice(0, 4)), Number(monthKey.slice(4))]
  // Date.UTC counts months from 0, so `month` already means the next one, and its day 0 is the
  // last day of this month.
  const dayCount = new Date(Date.UTC(year, month, 0)).getUTCDate()
  // Shifts Sunday = 0 to Monday = 0. 1 March 2025 is a Saturday: (6 + 6) % 7 = 5 blanks.
  const blankCount = (new Date(Date.UTC(year, month - 1, 1)).getUTCDay() + 6) % 7
  const returns = returnsByDay(monthKey, dayCount, points)
  if (returns.size === 0) return null

  const [days, values] = [[...returns.keys()], [...returns.values()]]
  const [best, worst] = [Math.max(...values), Math.min(...values)]
  // indexOf finds the first of equal returns, so a tie goes to the day that came first in the
  // points.
  const [bestDay, worstDay] = [best, worst].map(ret => days[values.indexOf(ret)])
  // The largest move in either direction. A month of nothing but zeros would divide by 0 without
  // the fallback.
  const scale = Math.max(best, -worst) || 0.001
  const wins = values.filter(ret => ret > 0).length

  function emojiOf(ret: number): string {
    // The sign is tested too, since in a month of losses even `best` is negative. With a best of
    // 0.04, gains from 0.022 up qualify.
    if (ret > 0 && ret >= STANDOUT_SHARE * best) return '🚀'
    return ret < 0 && ret <= STANDOUT_SHARE * worst ? '🐻' : ''
  }

  function cellOf(day: number): CalendarCell {
    if (day < 1) return { kind: 'void' }
    const ret = returns.get(day)
    if (ret === undefined) return { kind: 'off', day, weekend: (blankCount + day - 1) % 7 >= 5 }
    // At half the scale the alpha is 0.21 + 0.06 = 0.27; at the full scale 0.48 is capped to 0.42.
    // With a single return, best and worst are the same day and it is badged as best.
    return {
      kind: 'data',
      day,
      ret,
      date: withDateDashes(monthKey + twoDigits(day)),
      alpha: Math.min(MAX_ALPHA, (Math.abs(ret) / scale) * MAX_ALPHA + MIN_ALPHA),
      emo: emojiOf(ret),
      badge: day === bestDay ? 'best' : day === worstDay ? 'worst' : undefined,
    }
  }

  return {
    title: `${year} 年 ${month} 月`,
    summary: [
      `盈利 ${wins} 天 / 亏损 ${values.length - wins} 天`,
      `胜率 ${formatPercent(wins / values.length, 1)}`,
      `最佳 ${formatSignedPercent(best)} (${bestDay}日)`,
      `最差 ${formatSignedPercent(worst)} (${worstDay}日)`,
    ].join(' · '),
    cells: Array.from({ length: blankCount + dayCount }, (_, index) => cellOf(index - blankCount + 1)),
  }
}

export function calendarCellStyle({ ret, alpha }: DataCell) {
  const tint = (opacity: number) => `rgba(${ret < 0 ? '91,208,160' : '224,106,130'},${opacity.toFixed(3)})`
  return { backgroundColor: tint(alpha), borderColor: tint(alpha + 0.14) }
}
