/** The rules of the calendar: what its three views hold, what can be picked, and where the arrows lead. */
import { clamp } from '@/utils/values'
import { formatDateText, localDateText, parseDateText, type DateLimits } from './dateText'

/** The element id of the one calendar. */
export const CALENDAR_ID = 'app-calendar'

export const FIRST_YEAR = 100
export const LAST_YEAR = 9999
const GRID_CELLS = 42

export type CalendarView = 'days' | 'months' | 'years'

export interface YearMonth {
  year: number
  month: number
}

export interface DayCell {
  date: string
  day: number
  isInMonth: boolean
  isDisabled: boolean
}

const isKnownYear = (year: number) => year >= FIRST_YEAR && year <= LAST_YEAR

/** Drops a limit that is no date. The functions below expect limits that went through here. */
export function validLimits({ min, max }: DateLimits): DateLimits {
  return { min: parseDateText(min) ? min : undefined, max: parseDateText(max) ? max : undefined }
}

/** Whether any day from `start` to `end` keeps the limits. */
export function isSpanOpen(start: string, end: string, { min, max }: DateLimits): boolean {
  if (min && max && min > max) return false
  return (!min || end >= min) && (!max || start <= max)
}

export function isYearOpen(year: number, limits: DateLimits): boolean {
  return isKnownYear(year) && isSpanOpen(formatDateText(year, 1, 1), formatDateText(year, 12, 31), limits)
}

export function isMonthOpen({ year, month }: YearMonth, limits: DateLimits): boolean {
  return isSpanOpen(formatDateText(year, month, 1), localDateText(new Date(year, month, 0)), limits)
}

/** The date that the calendar opens on: the value or else today, brought within the limits. */
export function openingDate(value: string, today: string, { min, max }: DateLimits): string {
  let date = parseDateText(value) ? value : today
  if (min && date < min) date = min
  if (max && date > max) date = max
  return date
}

/** Always six weeks from a Sunday, so that the popup keeps its height from month to month. */
export function monthGrid({ year, month }: YearMonth, limits: DateLimits): DayCell[] {
  const daysBefore = new Date(year, month - 1, 1).getDay()
  return Array.from({ length: GRID_CELLS }, (_, index) => {
    const day = new Date(year, month - 1, 1 + index - daysBefore)
    const date = localDateText(day)
    return {
      date,
      day: day.getDate(),
      isInMonth: day.getMonth() === month - 1,
      isDisabled: !isKnownYear(day.getFullYear()) || !isSpanOpen(date, date, limits),
    }
  })
}

export function decadeOf(year: number): number[] {
  const first = Math.floor(year / 10) * 10
  return Array.from({ length: 10 }, (_, offset) => first + offset)
}

export function yearsLater({ year, month }: YearMonth, years: number): YearMonth {
  return { year: clamp(year + years, FIRST_YEAR, LAST_YEAR), month }
}

/** One page back or on: a month, a year or a decade. */
export function stepped(viewed: YearMonth, view: CalendarView, direction: -1 | 1): YearMonth {
  if (view !== 'days') return yearsLater(viewed, view === 'years' ? direction * 10 : direction)
  const months = viewed.year * 12 + viewed.month - 1 + direction
  const year = Math.floor(months / 12)
  return isKnownYear(year) ? { year, month: (months % 12) + 1 } : viewed
}
