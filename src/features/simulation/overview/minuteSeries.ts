/** The equity of the last trading day, minute by minute. Times stay the exchange's wall clock throughout. */
import { valueText } from '@/features/research/results/format/looseValues'
import { DATE_ONLY, isCalendarDay } from '@/features/research/results/format/researchTime'
import { isFiniteNumber } from '@/utils/values'
import type { MinuteEquityPoint } from '../api/records'
import { formatCompactDate } from '../format/dates'

/** The time as "YYYY-MM-DDTHH:MM:00", whose order as text is that of time. */
export type MinuteSeries = [time: string, equity: number][]

/** Night trading belongs to the next trading day. */
const NIGHT_START = '20:00'
const DAY_MS = 86_400_000
const [SUNDAY, MONDAY, SATURDAY] = [0, 1, 6]

const dayOf = (time: string) => time.slice(0, 10)
export const clockOf = (time: string) => time.slice(11, 16)
const midnightOf = (day: string) => Date.parse(`${day}T00:00:00Z`)
const weekdayOf = (day: string) => new Date(midnightOf(day)).getUTCDay()

function readClock(minute: unknown): string | null {
  const text = valueText(minute).trim()
  const match = /^(\d{2})(\d{2})$/.exec(text && text.padStart(4, '0')) ?? /^(\d{1,2}):(\d{2})(?::00)?$/.exec(text)
  return match && Number(match[1]) < 24 && Number(match[2]) < 60 ? `${match[1].padStart(2, '0')}:${match[2]}` : null
}

function isWeekend(day: string, clock: string): boolean {
  const weekday = weekdayOf(day)
  return weekday === SUNDAY || (weekday === SATURDAY && clock >= '03:00') || (weekday === MONDAY && clock < '08:30')
}

/** The time from which on the points belong to the trading day of the last one. */
function tradingDayStart(times: string[]): string {
  const last = times[times.length - 1]
  if (clockOf(last) >= NIGHT_START) return `${dayOf(last)}T${NIGHT_START}`

  const earlier = times.filter(time => time < dayOf(last))
  if (earlier.length === 0) return dayOf(last)
  const previousDay = dayOf(earlier[earlier.length - 1])
  // The small hours of a Saturday are the end of Friday's night.
  const evening = midnightOf(previousDay) - (weekdayOf(previousDay) === SATURDAY ? DAY_MS : 0)
  return `${dayOf(new Date(evening).toISOString())}T${NIGHT_START}`
}

export function normalizeMinuteEquity(points: readonly MinuteEquityPoint[]): MinuteSeries {
  const equities = new Map<string, number>()
  for (const { date, tradeDate, minute, totalValue } of points) {
    const day = formatCompactDate(date || tradeDate)
    const clock = readClock(minute)
    if (!clock || !DATE_ONLY.test(day) || !isCalendarDay(day) || isWeekend(day, clock)) continue
    if (isFiniteNumber(totalValue) && totalValue > 0) equities.set(`${day}T${clock}:00`, totalValue)
  }
  if (equities.size === 0) return []

  const series = [...equities].sort(([a], [b]) => (a < b ? -1 : 1))
  const start = tradingDayStart(series.map(([time]) => time))
  return series.filter(([time]) => time >= start)
}
