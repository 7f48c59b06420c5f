/** The market's sources spell their fields and write their numbers and times in many ways. */
import { isFiniteNumber, isNonBlankText, numberBlankAsZero, toNumberOrNull } from '@/utils/values'

/** As seconds this lies in the year 5138, as milliseconds in 1973. */
const SMALLEST_MILLISECONDS = 100_000_000_000
const WALL_TIME = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)$/
const TIME_WITH_OFFSET = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d[\d:.]*)(?:Z|([+-]\d\d):?(\d\d)?)$/i

export function firstFiniteNumber(...values: unknown[]): number | null {
  const present = values.filter(value => value !== null)
  return present.map(numberBlankAsZero).find(isFiniteNumber) ?? null
}

export function firstNonEmptyText(...values: unknown[]): string {
  return String(values.find(value => isNonBlankText(value) || isFiniteNumber(value)) ?? '').trim()
}

export function toPositiveOrNull(value: unknown): number | null {
  const number = toNumberOrNull(value)
  return number !== null && number > 0 ? number : null
}

export function toNonNegativeOrNull(value: unknown): number | null {
  const number = toNumberOrNull(value)
  return number !== null && number >= 0 ? number : null
}

/** Seconds, milliseconds or a text. A text without an offset is Beijing time, never the device's. */
export function parseMarketTime(value: unknown): number | null {
  const number = toPositiveOrNull(value)
  if (number !== null) return number < SMALLEST_MILLISECONDS ? number * 1000 : number
  if (typeof value !== 'string') return null

  const match = TIME_WITH_OFFSET.exec(WALL_TIME.test(value) ? `${value}+08` : value)
  if (!match) return null
  const [, date, time, hours = '+00', minutes = '00'] = match
  return toNumberOrNull(Date.parse(`${date}T${time}${hours}:${minutes}`))
}
