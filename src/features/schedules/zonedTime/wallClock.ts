/** Between instants and what the clocks of an IANA zone show. */
import { NO_VALUE } from '@/utils/text'
import { offsetMinutes } from './zoneRules'

export const DEFAULT_ZONE = 'Asia/Shanghai'

/** Four digits of year, two of everything else. */
type ZonedDateParts = Record<'year' | 'month' | 'day' | 'hour' | 'minute' | 'second', string>

const LOCAL_TEXT = /^(\d{4})-(\d{2})-(\d{2})T(\d{2}):(\d{2})$/
/** Two rounds find any time that exists; in an hour that the zone skips, the guesses never agree. */
const MAX_CORRECTIONS = 4

export function isKnownZone(zone: string): boolean {
  return offsetMinutes(zone, 0) !== undefined
}

/** The instant at which a clock in UTC shows what the zone's clocks show now. */
function wallClockOf(instant: number, zone: string): number {
  const offset = offsetMinutes(zone, instant)
  if (offset === undefined) throw new Error(`不支持的时区：${zone}`)
  return instant + offset * 60_000
}

function zonedDateParts(instant: number, zone: string): ZonedDateParts {
  const [year, month, day, hour, minute, second] = new Date(wallClockOf(instant, zone)).toISOString().split(/[-T:.]/)
  return { year, month, day, hour, minute, second }
}

function localTextOf(instant: number, zone: string): string {
  const { year, month, day, hour, minute } = zonedDateParts(instant, zone)
  return `${year}-${month}-${day}T${hour}:${minute}`
}

/** "2025-01-01T08:00" as an ISO instant. Throws for a time that the zone skips; of a doubled one it gives either. */
export function zonedLocalToUtc(localText: string, zone: string): string {
  const match = LOCAL_TEXT.exec(localText)
  if (!match) throw new Error('请选择有效的日期和时间')
  const [year, month, day, hour, minute] = match.slice(1).map(Number)
  const target = Date.UTC(year, month - 1, day, hour, minute)

  let instant = target
  for (let round = 0; round < MAX_CORRECTIONS; round++) {
    const difference = target - wallClockOf(instant, zone)
    if (difference === 0) break
    instant += difference
  }
  if (localTextOf(instant, zone) !== localText) throw new Error('所选时间在此时区不存在，请换一个时间')
  return new Date(instant).toISOString()
}

/** "2025-01-01T08:00"; the empty text for what is no instant. */
export function instantToZonedInput(isoText: string, zone: string): string {
  const instant = Date.parse(isoText)
  return Number.isNaN(instant) ? '' : localTextOf(instant, zone)
}

/** "2025/01/01 08:00". Never throws. */
export function formatDateInZone(value: string | number | null | undefined, zone = DEFAULT_ZONE): string {
  if (value == null || value === '') return NO_VALUE
  const instant = new Date(value).getTime()
  if (Number.isNaN(instant)) return String(value)
  return isKnownZone(zone) ? localTextOf(instant, zone).replace(/-/g, '/').replace('T', ' ') : NO_VALUE
}
