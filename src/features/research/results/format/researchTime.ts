/**
 * Times of research, all shown in market time (UTC+8, no daylight saving). A time without a zone is market time
 * in results and UTC in the server's own stamps, hence two readers.
 */
import { NO_VALUE } from '@/utils/text'
import { isFilled, trimmedText, valueText } from './looseValues'

export const BeijingOffsetMs = 8 * 3_600_000

export const DATE_ONLY = /^\d{4}-\d{2}-\d{2}$/
const SLASHED = /^\d{4}\/\d{2}\/\d{2}(?: \d{2}:\d{2}:\d{2})?$/
const ISO_TIME = /^(\d{4}-\d{2}-\d{2})(?:[T ](\d{2}:\d{2})(?::(\d{2})(?:\.(\d+))?)?\s*(?:(Z)|([+-]\d{2}):?(\d{2}))?)?$/i
/** Within the years 1000 to 9999, whose ISO texts all have one length. */
const FIRST_INSTANT = Date.UTC(1000, 0, 1)
const LAST_INSTANT = Date.UTC(9999, 11, 30)

export function isCalendarDay(day: string): boolean {
  const midnight = Date.parse(`${day}T00:00:00Z`)
  // Some engines read 30 February as a day in March.
  return !Number.isNaN(midnight) && new Date(midnight).toISOString().startsWith(day)
}

/** Rewrites the text into the one form that every engine reads alike. */
function readIsoTime(text: string, defaultZone: string): number | null {
  const match = ISO_TIME.exec(text)
  if (!match || !isCalendarDay(match[1])) return null
  const [, day, clock = '00:00', seconds = '00', fraction = '', utc, zoneHours, zoneMinutes] = match
  const zone = zoneHours ? `${zoneHours}:${zoneMinutes}` : utc ? 'Z' : defaultZone
  const instant = Date.parse(`${day}T${clock}:${seconds}.${fraction.padEnd(3, '0').slice(0, 3)}${zone}`)
  return Number.isNaN(instant) ? null : instant
}

/** "YYYY-MM-DDTHH:MM:SS.mmm" on the market's clock; empty for a number that is no date. */
export function beijingIsoText(instant: number): string {
  const isDate = instant >= FIRST_INSTANT && instant <= LAST_INSTANT
  return isDate ? new Date(instant + BeijingOffsetMs).toISOString().slice(0, -1) : ''
}

/** "YYYY-MM-DD HH:MM:SS" on the market's clock; empty for what is no date. */
export function beijingDateTime(instant: number | null): string {
  return instant === null ? '' : beijingIsoText(instant).slice(0, 19).replace('T', ' ')
}

export function withDateDashes(text: string): string {
  return text.replace(/^(\d{4})(\d{2})(\d{2})$/, '$1-$2-$3')
}

/** The instant of a market time, in milliseconds. */
export function parseResearchTime(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  return readIsoTime(withDateDashes(trimmedText(value)), '+08:00')
}

export function formatResearchTime(value: unknown): string {
  if (!isFilled(value)) return NO_VALUE
  const ownText = valueText(value)
  if (SLASHED.test(ownText)) return ownText
  const shown = beijingDateTime(parseResearchTime(value)).replace(/-/g, '/')
  if (!shown) return ownText
  return DATE_ONLY.test(ownText) ? shown.slice(0, 10) : shown
}

/** The instant of a stamp of the server, in milliseconds. */
export function parseServerTime(value: unknown): number | null {
  return readIsoTime(trimmedText(value), 'Z')
}

/** A stamp of the server as "YYYY-MM-DD HH:MM:SS"; empty when it cannot be read. */
export function formatBeijingDateTime(value: unknown): string {
  return beijingDateTime(parseServerTime(value))
}

export function beijingDay(value: unknown): string {
  return beijingDateTime(parseResearchTime(value)).slice(0, 10)
}

export function periodRangeText(start: unknown, end: unknown): string {
  return [trimmedText(start), trimmedText(end)].filter(Boolean).join(' 至 ')
}
