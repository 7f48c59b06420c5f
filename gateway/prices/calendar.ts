/** The days on which the made-up market trades. A day is a "YYYY-MM-DD" text in market time (UTC+8). */
import { addDays, DAY_MS, instantOf, marketDay } from '../core/time'

const FIRST_DAY = '2015-01-05'
const FIXED_HOLIDAY = /-(01-01|04-0[45]|05-0[1-3]|10-0[1-7])$/

/** The market rests for a week from each of these days. */
const SpringFestivalEves = `2015-02-18 2016-02-07 2017-01-27 2018-02-15 2019-02-04 2020-01-24 2021-02-11 2022-01-31
  2023-01-21 2024-02-09 2025-01-28 2026-02-16 2027-02-05 2028-01-25 2029-02-12 2030-02-02`.split(/\s+/)

const SpringFestivalDays = new Set(SpringFestivalEves.flatMap(eve => [0, 1, 2, 3, 4, 5, 6].map(n => addDays(eve, n))))

export function isTradingDay(day: string): boolean {
  const weekday = new Date(day).getUTCDay()
  return weekday !== 0 && weekday !== 6 && !FIXED_HOLIDAY.test(day) && !SpringFestivalDays.has(day)
}

const days: string[] = []
/** When the first day that is not yet listed begins. Price series ask for the days in their inner loops. */
let nextMidnight = instantOf(FIRST_DAY)

/** Every trading day up to today, oldest first. A day's place in it is its index in all price series. */
export function tradingDays(): readonly string[] {
  for (const now = Date.now(); nextMidnight <= now; nextMidnight += DAY_MS) {
    const day = marketDay(nextMidnight)
    if (isTradingDay(day)) days.push(day)
  }
  return days
}

/** How many trading days, from the first on, are early enough. */
function countWhile(isEarly: (day: string) => boolean): number {
  let [low, high] = [0, tradingDays().length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (isEarly(days[middle])) low = middle + 1
    else high = middle
  }
  return low
}

/** The indexes of the trading days of a period, both ends included. */
export function dayIndexes(from: string, to: string): number[] {
  const [first, end] = [countWhile(day => day < from), countWhile(day => day <= to)]
  return Array.from({ length: Math.max(0, end - first) }, (_, elapsed) => first + elapsed)
}
