/**
 * The time-zone database for the mini-program and the native app, which cannot count on Intl.
 * This edition holds ten years around its release, so the package needs an update each year.
 */
import moment from 'moment-timezone/builds/moment-timezone-with-data-10-year-range'

export function zoneIds(): string[] {
  return moment.tz.names()
}

/** Minutes east of UTC at the instant; undefined for a zone that the database does not know. */
export function offsetMinutes(zone: string, instant: number): number | undefined {
  const rules = moment.tz.zone(zone)
  // The library's offsets are positive west of UTC.
  return rules ? 0 - rules.utcOffset(instant) : undefined
}
