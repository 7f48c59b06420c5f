/** The clock of the mainland's exchanges. A "day" is a count of days since 1970 in Beijing; a "date" is its text. */
import {
  beijingDateTime,
  BeijingOffsetMs,
  DATE_ONLY,
  withDateDashes,
} from '@/features/research/results/format/researchTime'
import type { Market, MarketInstrument, MarketPeriod } from '@/services/api/records/market'
import type { MarketQuote } from '../quotes/types'

export const MINUTE_MS = 60_000
const DAY_MINUTES = 1440
const DAY_MS = DAY_MINUTES * MINUTE_MS
/** From 20:45 on, futures trade for the next day. */
const NIGHT_START_MINUTE = 1245

const FUTURES_HOURS = '21:00-02:30,09:00-10:15,10:30-11:30,13:30-15:00'
const STOCK_HOURS = '09:30-11:30,13:00-15:00'

/** In minutes of the day. An end below the start lies after midnight. */
interface TradingSession {
  start: number
  end: number
}

const dayOf = (time: number) => Math.floor((time + BeijingOffsetMs) / DAY_MS)

export const startOfDay = (day: number) => day * DAY_MS - BeijingOffsetMs

export const minuteOfDay = (time: number) => Math.floor((time - startOfDay(dayOf(time))) / MINUTE_MS)

/** NaN for a text that is no "YYYY-MM-DD". */
export const dayOfDate = (date: string) => (DATE_ONLY.test(date) ? Date.parse(date) / DAY_MS : NaN)

/** Day 0 was a Thursday. */
export const daysSinceMonday = (day: number) => (day + 3) % 7

export function tradingDayOf(time: number, market: Market): number {
  if (market !== 'future') return dayOf(time)
  const day = dayOf(time) + (minuteOfDay(time) >= NIGHT_START_MINUTE ? 1 : 0)
  return daysSinceMonday(day) < 5 ? day : day + 7 - daysSinceMonday(day)
}

export function tradingDateOf(time: number, market: Market): string {
  return beijingDateTime(startOfDay(tradingDayOf(time, market))).slice(0, 10)
}

export function barTradingDate({ tradingDate, timestamp }: MarketQuote, market: Market): string {
  return tradingDate ? withDateDashes(tradingDate) : tradingDateOf(timestamp, market)
}

function tradingSessions(market: Market, tradingHours = ''): TradingSession[] {
  const spans = tradingHours.match(/\d{1,2}:\d\d\s*-\s*\d{1,2}:\d\d/g)
  if (!spans) return tradingSessions(market, market === 'future' ? FUTURES_HOURS : STOCK_HOURS)
  return spans.map(span => {
    const [startHour, startMinute, endHour, endMinute] = span.split(/[:-]/).map(Number)
    return { start: startHour * 60 + startMinute, end: endHour * 60 + endMinute }
  })
}

/** Prices are also told before the opening and at lunch. They belong to no minute of the day's line. */
export function isInSession(time: number, market: Market, tradingHours?: string): boolean {
  const minute = minuteOfDay(time)
  return tradingSessions(market, tradingHours).some(({ start, end }) =>
    start <= end ? start <= minute && minute <= end : minute >= start || minute <= end,
  )
}

/** The end of the minute; a trade just after a session's end still belongs to its last bar. */
export function minuteBarTime(time: number, market: Market, tradingHours?: string): number {
  const start = Math.floor(time / MINUTE_MS) * MINUTE_MS
  const endsSession = tradingSessions(market, tradingHours).some(({ end }) => end === minuteOfDay(time))
  return endsSession ? start : start + MINUTE_MS
}

/** The label of the longer bar that a minute bar belongs to: its end, which is never after its session's. */
export function periodBarTime(
  time: number,
  period: Exclude<MarketPeriod, '1w' | '1M'>,
  market: Market,
  instrument: MarketInstrument,
): number {
  if (period === 'intraday' || period === '1m') return time
  if (period === '1d') return startOfDay(tradingDayOf(time, market))

  const length = parseInt(period, 10)
  const minute = minuteOfDay(time)
  const session = tradingSessions(market, instrument.trading_hours).find(({ start, end }) =>
    start <= end ? start < minute && minute <= end : minute > start || minute <= end,
  )
  const endsTomorrow = session !== undefined && minute > session.end
  const cap = session ? session.end + (endsTomorrow ? DAY_MINUTES : 0) : DAY_MINUTES
  return startOfDay(dayOf(time)) + Math.min(Math.ceil(minute / length) * length, cap) * MINUTE_MS
}
