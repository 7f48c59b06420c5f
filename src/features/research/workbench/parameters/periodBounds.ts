import { formatDateText, parseDateText, type DateLimits } from '@/components/popups/calendar/dateText'
import { isRecord, type UnknownRecord } from '@/utils/values'

/** The text, when it is a date that the calendar can show. */
const validDate = (text: string) => (parseDateText(text) ? text : undefined)

function shiftDays(date: string | undefined, days: number): string | undefined {
  const parts = parseDateText(date)
  if (!parts) return undefined
  const moved = new Date(Date.UTC(parts.year, parts.month - 1, parts.day + days))
  return validDate(formatDateText(moved.getUTCFullYear(), moved.getUTCMonth() + 1, moved.getUTCDate()))
}

/** 29 February becomes the 28th in a year without one. */
function shiftYears(date: string | undefined, years: number): string | undefined {
  const parts = parseDateText(date)
  if (!parts) return undefined
  const onDay = (day: number) => validDate(formatDateText(parts.year + years, parts.month, day))
  return onDay(parts.day) ?? onDay(parts.day - 1)
}

function earliestStart(end: string, years: number): string | undefined {
  const start = shiftYears(end, -years)
  const latestEnd = shiftYears(start, years)
  return latestEnd && latestEnd < end ? shiftDays(start, 1) : start
}

/** An analysis needs two days and may span five years; a backtest one day and ten years, or one year by minutes. */
function spanOf({ backtest }: UnknownRecord) {
  if (!isRecord(backtest)) return { leastDays: 1, mostYears: 5 }
  return { leastDays: 0, mostYears: backtest.frequency === '1M' ? 1 : 10 }
}

/** Each date is bounded by the other one. */
export function periodBounds(parameters: UnknownRecord, start: string, end: string): Record<string, DateLimits> {
  const { leastDays, mostYears } = spanOf(parameters)
  return {
    period_start: { min: earliestStart(end, mostYears), max: shiftDays(end, -leastDays) },
    period_end: { min: shiftDays(start, leastDays), max: shiftYears(start, mostYears) },
  }
}
