/** Instants are epoch milliseconds; days ("YYYY-MM-DD") and clock times are those of the market (UTC+8). */

export const MINUTE_MS = 60_000
export const DAY_MS = 24 * 60 * MINUTE_MS

const MARKET_OFFSET_MS = 8 * 60 * MINUTE_MS

export const isoTime = (at: number) => new Date(at).toISOString()

export const instantOf = (day: string, clock = '00:00') => Date.parse(`${day}T${clock}+08:00`)

/** "YYYY-MM-DD HH:MM:SS" */
export function marketTimeText(at: number): string {
  return isoTime(at + MARKET_OFFSET_MS)
    .slice(0, 19)
    .replace('T', ' ')
}

export function marketDay(at = Date.now()): string {
  return isoTime(at + MARKET_OFFSET_MS).slice(0, 10)
}

export function addDays(day: string, count: number): string {
  return isoTime(Date.parse(day) + count * DAY_MS).slice(0, 10)
}
