/**
 * A price for every instant. By day it goes from the open to the close of the day's bar. At all other times it
 * hovers around the last close, so that a running account moves at whatever hour somebody looks at it.
 */
import { clamp } from '../../../src/utils/values'
import { addDays, instantOf, marketDay, MINUTE_MS } from '../../core/time'
import { dayIndexes, tradingDays } from '../../prices/calendar'
import { barAt, roundToTick } from '../../prices/history'
import type { Instrument } from '../../prices/instruments'
import { seedOf, shock } from '../../prices/random'

const TICK_MS = 2000
const STOCK_HOURS = '09:30-11:30,13:00-15:00'
/** Waves as [minutes from one draw to the next, their deviation]. */
const Waves = [
  [60, 0.002],
  [12, 0.0008],
  [2, 0.0003],
]

const openOf = (day: string) => instantOf(day, '09:00')
export const closeOf = (day: string) => instantOf(day, '15:00')

/** The index of the last trading day that has opened by then. */
export function dayIndexAt(at: number): number {
  const today = marketDay(at)
  const lastOpened = at < openOf(today) ? addDays(today, -1) : today
  return tradingDays().findLastIndex(day => day <= lastOpened)
}

function swing(seed: number, at: number): number {
  return Waves.reduce((total, [minutes, deviation]) => {
    const place = at / (minutes * MINUTE_MS)
    const [before, after] = [0, 1].map(step => shock(seed + minutes, Math.floor(place) + step))
    return total + deviation * (before + (after - before) * (place % 1))
  }, 0)
}

export function quoteAt(instrument: Instrument, at: number): number {
  const { day, open, high, low, close } = barAt(instrument, dayIndexAt(at))
  const progress = (at - openOf(day)) / (closeOf(day) - openOf(day))
  if (progress === 1) return close

  const seed = seedOf(`quote ${instrument.symbol}`)
  const jitter = instrument.tick * shock(seed, Math.floor(at / TICK_MS))
  if (progress > 1) return roundToTick(close * (1 + swing(seed, at) * Math.min(1, progress - 1)) + jitter, instrument)
  const course = (open + (close - open) * progress) * (1 + swing(seed, at) * Math.sin(Math.PI * progress))
  // Limited before the jitter too, or the price would lie still along the day's high or low.
  return roundToTick(clamp(clamp(course, low, high) + jitter, low, high), instrument)
}

/** The whole minutes of a period in which the instrument's exchange is open. */
export function tradingMinutes({ tradingHours = STOCK_HOURS }: Instrument, from: number, to: number): number[] {
  const days = dayIndexes(addDays(marketDay(from), -1), marketDay(to)).map(index => tradingDays()[index])
  const minutes = days.flatMap(day =>
    tradingHours.split(',').flatMap(session => {
      const [begin, end] = session.split('-')
      const [first, last] = [instantOf(day, begin), instantOf(end < begin ? addDays(day, 1) : day, end)]
      return Array.from({ length: (last - first) / MINUTE_MS + 1 }, (_, count) => first + count * MINUTE_MS)
    }),
  )
  return minutes.filter(at => at >= from && at <= to).sort((a, b) => a - b)
}
