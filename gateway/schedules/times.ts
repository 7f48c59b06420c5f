/** When a task runs next. */
import { offsetMinutes } from '../../src/features/schedules/zonedTime/zoneRules.h5'
import type { SchedulePayload } from '../../src/services/api/records/schedules'
import { Refusal } from '../core/routes'
import { DAY_MS, isoTime, MINUTE_MS } from '../core/time'

/** Far enough for the 29th of February. */
const SEARCHED_DAYS = 8 * 366

type Timing = Pick<SchedulePayload, 'kind' | 'timezone' | 'cron' | 'run_at' | 'interval_seconds'>

/**
 * Compared with undefined because 0 is a valid offset, as in Etc/UTC.
 */
export const isKnownZone = (zone: string) => offsetMinutes(zone, 0) !== undefined

const invalidCron = () => new Refusal(422, 'invalid_cron', 'Cron 表达式无效，请检查各段的取值范围')

/** The values of a field made of "*", "5", "1-5", steps after "/" and lists, in rising order. */
function valuesOf(field: string, min: number, max: number): number[] {
  const values = new Set<number>()
  for (const term of field.split(',')) {
    const match = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(term)
    if (!match) throw invalidCron()
    const [, from, to, step] = match
    const first = Number(from ?? min)
    // A lone number with a step runs on to the maximum: as minutes, "5/20" gives 5, 25 and 45,
    // while "5" gives only 5.
    const last = Number(to ?? (from && !step ? from : max))
    // A step of 0 has to be refused, or the loop below would not end. Without a step,
    // Number(undefined) is NaN and passes.
    if (first < min || last > max || first > last || Number(step) === 0) throw invalidCron()
    for (let value = first; value <= last; value += Number(step ?? 1)) values.add(value)
  }
  return [...values].sort((a, b) => a - b)
}

function parseCron(cron: string) {
  const fields = cron.trim().split(/\s+/)
  if (fields.length !== 5) throw invalidCron()
  const minutes = valuesOf(fields[0], 0, 59)
  const [days, months, weekDays] = [valuesOf(fields[2], 1, 31), valuesOf(fields[3], 1, 12), valuesOf(fields[4], 0, 6)]
  // Hours are the outer loop, so the minutes of the day rise; 8:30 is 510. A day must match all
  // three of its fields.
  return {
    minutesOfDay: valuesOf(fields[1], 0, 23).flatMap(hour => minutes.map(minute => hour * 60 + minute)),
    // Week days count from Monday.
    runsOn: (day: Date) =>
      days.includes(day.getUTCDate()) &&
      months.includes(day.getUTCMonth() + 1) &&
      weekDays.includes((day.getUTCDay() + 6) % 7),
  }
}

function nextCronTime(cron: string, zone: string, after: number): number | undefined {
  const { minutesOfDay, runsOn } = parseCron(cron)
  const offsetAt = (instant: number) => offsetMinutes(zone, instant)! * MINUTE_MS
  // Days are UTC midnights standing for local dates. The offset is added before rounding down:
  // 20:00 UTC on the 16th is already the 17th in Shanghai.
  const firstDay = Math.floor((after + offsetAt(after)) / DAY_MS) * DAY_MS

  for (let day = firstDay; day < firstDay + SEARCHED_DAYS * DAY_MS; day += DAY_MS) {
    if (!runsOn(new Date(day))) continue
    // Taken on either side of the day, so a clock change shows as two different offsets. For New
    // York on 2025-11-02 they are -240 and -300 minutes.
    const offsets = [offsetAt(day - DAY_MS), offsetAt(day + 2 * DAY_MS)]
    for (const minute of minutesOfDay) {
      const wallClock = day + minute * MINUTE_MS
      const guesses = offsets.map(offset => wallClock - offset)
      if (Math.max(...guesses) <= after) continue
      // A skipped time fits neither offset; a doubled one fits both and runs at the first.
      const instant = guesses.find(guess => guess + offsetAt(guess) === wallClock)
      // The second test matters for doubled times. With `after` at the first 01:30, the later
      // guess gets past the check above, but the instant found is the first one, so the task does
      // not run again an hour later.
      if (instant !== undefined && instant > after) return instant
    }
  }
  return undefined
}

/** Null when the task never runs again. */
export function nextTime({ kind, timezone, cron = '', run_at = '', interval_seconds = 0 }: Timing, after: number) {
  const instants = {
    cron: () => nextCronTime(cron, timezone, after),
    date: () => Date.parse(run_at),
    interval: () => after + interval_seconds * 1000,
  }
  const instant = instants[kind]()
  // An unreadable run_at parses to NaN, fails the comparison and ends as null too.
  return instant !== undefined && instant > after ? isoTime(instant) : null
}

export function nextTimes(timing: Timing, after: number, count: number): string[] {
  // Each time found becomes the next `after`. The list is shorter than `count` when the times run
  // out, as with a date task, which has one at most.
  const time = count > 0 ? nextTime(timing, after) : null
  return time ? [time, ...nextTimes(timing, Date.parse(time), count - 1)] : []
}
