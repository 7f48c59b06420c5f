import { localDateText } from '@/components/popups/calendar/dateText'
import { valueText } from '@/features/research/results/format/looseValues'
import { DATE_ONLY, withDateDashes } from '@/features/research/results/format/researchTime'
import { NO_VALUE, twoDigits } from '@/utils/text'

/** Epoch milliseconds. A text without a zone is read on the device's clock, so it shows as it was written. */
export function parseTime(value: string | number): number | null {
  // Older iPhones refuse a blank between the date and the time.
  const instant = new Date(typeof value === 'string' ? value.replace(/^(\d{4}-\d{2}-\d{2}) /, '$1T') : value).getTime()
  return Number.isNaN(instant) ? null : instant
}

/** "2025/03/06 09:31:05" in the device's time zone; a date alone stays a date. */
export function formatAccountTime(value: string | number | null | undefined): string {
  if (!value) return NO_VALUE
  if (typeof value === 'string' && DATE_ONLY.test(value)) return value.replace(/-/g, '/')
  const instant = parseTime(value)
  if (instant === null) return NO_VALUE

  const date = new Date(instant)
  const clock = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits)
  return `${localDateText(date).replace(/-/g, '/')} ${clock.join(':')}`
}

/** "2024-03-05T10:00" as "20240305", "2024-03" as "202403"; any other text as it is. */
export function compactDate(value: unknown): string {
  return valueText(value).replace(/^(\d{4})-(\d{2})(?:-(\d{2})[^]*)?$/, '$1$2$3')
}

export function formatCompactDate(value: unknown): string {
  return withDateDashes(compactDate(value)) || NO_VALUE
}
