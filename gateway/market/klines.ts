/*
 * Builds the bars of a requested period from tapes and the daily history. Days, weeks and months
 * join past daily bars with today's running total, while minute periods regroup the minutes of
 * today's tape and of as many earlier days as the limit needs. Both ways give each bar the label
 * of its group and merge equal labels, which relies on bars arriving oldest first.
 */
import { invalid } from '../core/body'
import { addDays, instantOf, MINUTE_MS } from '../core/time'
import { dailyBars } from '../prices/history'
import { adjacentTradingDay } from './sessions'
import { joinBars, Tape, type Bar } from './tape'

/** The day whose midnight labels a day's bar. */
const FirstDays = new Map<string, (day: string) => string>([
  ['1d', day => day],
  ['1w', day => addDays(day, 1 - new Date(day).getUTCDay())],
  ['1M', day => `${day.slice(0, 7)}-01`],
])

/**
 * The first bar of a group supplies the open and the last one the close. A Map keeps insertion
 * order, so the result stays sorted without a sort.
 */
function joinedByTime(bars: Bar[]): Bar[] {
  const groups = new Map<number, Bar>()
  for (const bar of bars) {
    const group = groups.get(bar.timestamp)
    groups.set(bar.timestamp, group ? joinBars(group, bar) : bar)
  }
  return [...groups.values()]
}

/** Labelled by their end, at whole multiples of the length and never after the end of their session. */
function barsOfMinutes({ minutes, sessions }: Tape, length: number): Bar[] {
  const lengthMs = length * MINUTE_MS
  // At 60 minutes a stock's bar that ends at 11:05 rounds up to 12:00, and the session's end pulls
  // it back to 11:30.
  const labelOf = (time: number) =>
    Math.min(Math.ceil(time / lengthMs) * lengthMs, sessions.find(({ end }) => time <= end)?.end ?? Infinity)
  return joinedByTime(minutes.map(bar => ({ ...bar, timestamp: labelOf(bar.timestamp) })))
}

function barsOfDays(today: Tape, firstDayOf: (day: string) => string): Bar[] {
  // History stops at yesterday because today's total is appended next; overlapping them would
  // count today's volume twice.
  const past = dailyBars(today.instrument, '', addDays(today.day, -1))
  const days = [...past.map(({ amount, ...bar }) => ({ ...bar, turnover: amount })), { ...today.total, day: today.day }]
  return joinedByTime(days.map(({ day, ...bar }) => ({ ...bar, timestamp: instantOf(firstDayOf(day)) })))
}

/** The newest bars, today's unfinished one included. */
export function klinesOf(today: Tape, period: string, limit: number, finishedTape: (day: string) => Tape): Bar[] {
  const firstDayOf = FirstDays.get(period)
  if (firstDayOf) return barsOfDays(today, firstDayOf).slice(-limit)
  if (!/^(1|5|15|60)m$/.test(period)) throw invalid('period')

  const bars = barsOfMinutes(today, parseInt(period))
  // Whole days are put in front, so the last one may overshoot. A stock has 48 five-minute bars a
  // day: a limit of 160 takes four days after the close, 192 bars, and the slice drops the oldest
  // 32.
  for (let { day } = today; bars.length < limit;) {
    day = adjacentTradingDay(day, -1)
    bars.unshift(...barsOfMinutes(finishedTape(day), parseInt(period)))
  }
  return bars.slice(-limit)
}
