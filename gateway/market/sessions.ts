/** When an instrument trades. Times are epoch milliseconds. */
import { addDays, instantOf, marketDay } from '../core/time'
import { isTradingDay } from '../prices/calendar'
import type { Instrument } from '../prices/instruments'

const STOCK_HOURS = '09:30-11:30,13:00-15:00'

export interface Session {
  start: number
  end: number
}

export function adjacentTradingDay(day: string, direction: 1 | -1): string {
  const next = addDays(day, direction)
  return isTradingDay(next) ? next : adjacentTradingDay(next, direction)
}

/** A night session runs on the evening of the trading day before, unless a holiday lies between. */
export function sessionsOn({ tradingHours = STOCK_HOURS }: Instrument, day: string): Session[] {
  const eve = addDays(day, new Date(day).getUTCDay() === 1 ? -3 : -1)
  return tradingHours.split(',').flatMap(span => {
    const [from, to] = span.split('-')
    if (from < '20:00') return { start: instantOf(day, from), end: instantOf(day, to) }
    return isTradingDay(eve)
      ? { start: instantOf(eve, from), end: instantOf(to < from ? addDays(eve, 1) : eve, to) }
      : []
  })
}

/** The last trading day that has opened. */
export function openedDay(instrument: Instrument, now: number): string {
  let day = adjacentTradingDay(marketDay(now), 1)
  while (sessionsOn(instrument, day)[0].start > now) day = adjacentTradingDay(day, -1)
  return day
}
