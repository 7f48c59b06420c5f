/** Dates travel as "YYYY-MM-DD" in the local calendar. The width is fixed, so the order of texts is that of time. */

interface DateParts {
  year: number
  /** 1 to 12. */
  month: number
  day: number
}

export interface DateLimits {
  min?: string
  max?: string
}

const DATE_TEXT = /^(\d{4})-(\d{2})-(\d{2})$/
const TIME_TEXT = /^([01]\d|2[0-3]):[0-5]\d$/

const padded = (value: number, width: number) => String(value).padStart(width, '0')

export function formatDateText(year: number, month: number, day: number): string {
  return `${padded(year, 4)}-${padded(month, 2)}-${padded(day, 2)}`
}

export function localDateText(date: Date): string {
  return formatDateText(date.getFullYear(), date.getMonth() + 1, date.getDate())
}

/** Null unless the text names a real date of the years 0100 to 9999. */
export function parseDateText(text?: string | null): DateParts | null {
  const match = DATE_TEXT.exec(text ?? '')
  if (!match) return null
  const [year, month, day] = match.slice(1).map(Number)
  // A day that does not exist rolls over, and a year under 100 lands in the 1900s: neither reads back the same.
  return localDateText(new Date(year, month - 1, day)) === text ? { year, month, day } : null
}

export function todayDateText(): string {
  return localDateText(new Date())
}

/** Whether the text is a date that keeps the limits; an empty limit is none. */
export function isDateWithin(date: string, { min, max }: DateLimits): boolean {
  return parseDateText(date) !== null && (!min || date >= min) && (!max || date <= max)
}

/** "00:00" to "23:59". */
export function isTimeText(text: string): boolean {
  return TIME_TEXT.test(text)
}
