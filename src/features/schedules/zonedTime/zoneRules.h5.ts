/** The browser brings its own time-zone database. */

const clocks = new Map<string, Intl.DateTimeFormat | null>()

function createClock(zone: string): Intl.DateTimeFormat | null {
  // Intl would also take "+08:00", which is no zone to the gateway.
  if (!/^[a-z]/i.test(zone)) return null
  const field = 'numeric'
  const fields = { year: field, month: field, day: field, hour: field, minute: field, second: field } as const
  try {
    return new Intl.DateTimeFormat('en-US', { timeZone: zone, hourCycle: 'h23', ...fields })
  } catch {
    return null
  }
}

/** Older browsers cannot list their zones; they still know each by name. */
export function zoneIds(): string[] {
  return (Intl as { supportedValuesOf?(key: string): string[] }).supportedValuesOf?.('timeZone') ?? []
}

/** Minutes east of UTC at the instant; undefined for a zone that the database does not know. */
export function offsetMinutes(zone: string, instant: number): number | undefined {
  if (!clocks.has(zone)) clocks.set(zone, createClock(zone))
  const parts = clocks.get(zone)?.formatToParts(instant)
  if (!parts) return undefined

  const read = (type: string) => Number(parts.find(part => part.type === type)?.value)
  const wallClock = Date.UTC(read('year'), read('month') - 1, read('day'), read('hour'), read('minute'), read('second'))
  return Math.round((wallClock - Math.floor(instant / 1000) * 1000) / 60_000)
}
