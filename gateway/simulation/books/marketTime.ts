/** Instants are epoch milliseconds; days and clock times are those of the market (UTC+8). */

export const MINUTE_MS = 60_000
export const DAY_MS = 24 * 60 * MINUTE_MS

const MARKET_OFFSET_MS = 8 * 60 * MINUTE_MS

export function instantOf(day: string, clock: string): number {
  return Date.parse(`${day}T${clock}:00+08:00`)
}

/** "YYYY-MM-DD HH:MM:SS" */
export function marketTimeText(at: number): string {
  return new Date(at + MARKET_OFFSET_MS).toISOString().slice(0, 19).replace('T', ' ')
}
