/*
 * Turns date labels into one common key, and counts, checks and groups labels by that key.
 */
import { valueText } from '../../results/format/looseValues'

const DATE_LABEL = /^(\d{4})-(\d{2})-(\d{2})(?:$|[T\s])|^(\d{4})(\d{2})(\d{2})$/
const MONTH_LENGTHS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31]

/** Neighbouring labels of one date. */
interface DateRun {
  key: string
  firstIndex: number
  lastIndex: number
}

const isLeapYear = (year: number) => year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0)

/** "YYYY/MM/DD", or null for a label that is no day of the calendar. */
export function normalizeDateLabel(value: unknown): string | null {
  // The pattern has two alternatives with three groups each; the filter drops the three that did
  // not take part.
  const fields = DATE_LABEL.exec(valueText(value))?.slice(1).filter(Boolean)
  if (!fields) return null
  const [year, month, day] = fields.map(Number)
  const monthLength = month === 2 && isLeapYear(year) ? 29 : MONTH_LENGTHS[month - 1]
  // Month 13 has no length, and comparing with undefined is false, so it ends as null too.
  return day >= 1 && day <= monthLength ? fields.join('/') : null
}

export function allDatesValid(labels: readonly unknown[]): boolean {
  return labels.length > 0 && labels.every(label => normalizeDateLabel(label) !== null)
}

export function distinctDateCount(labels: readonly unknown[]): number {
  // Labels that are no date share the key null and count together as one.
  return new Set(labels.map(normalizeDateLabel)).size
}

export function hasDuplicateDates(labels: readonly unknown[]): boolean {
  return distinctDateCount(labels) < labels.length
}

export function dateRuns(labels: readonly unknown[]): DateRun[] {
  const runs: DateRun[] = []
  labels.forEach((label, index) => {
    const key = normalizeDateLabel(label)
    const current = runs[runs.length - 1]
    // Such a label does not end the run: the same date on both sides of it stays one run.
    if (key === null) return
    if (current?.key === key) current.lastIndex = index
    else runs.push({ key, firstIndex: index, lastIndex: index })
  })
  return runs
}
