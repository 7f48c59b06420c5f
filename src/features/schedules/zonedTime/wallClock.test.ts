import { describe, expect, it, vi } from 'vitest'
import * as bundledRules from './zoneRules'
import * as browserRules from './zoneRules.h5'

const HOUR_MS = 3_600_000

describe.each([
  ['the bundled database', bundledRules],
  ["the browser's", browserRules],
])('with %s', (_name, rules) => {
  async function load() {
    vi.resetModules()
    vi.doMock('./zoneRules', () => rules)
    return import('./wallClock')
  }

  it.each([
    ['2025-01-01T08:00', 'Asia/Shanghai', '2025-01-01T00:00:00.000Z'],
    ['2025-01-01T05:45', 'Asia/Kathmandu', '2025-01-01T00:00:00.000Z'],
    ['2025-11-02T01:30', 'America/New_York', '2025-11-02T05:30:00.000Z'],
    ['2025-10-26T02:30', 'Europe/Berlin', '2025-10-26T01:30:00.000Z'],
  ])('finds %s in %s', async (local, zone, instant) => {
    expect((await load()).zonedLocalToUtc(local, zone)).toBe(instant)
  })

  it.each([
    ['2025-02-30T10:00', 'Asia/Shanghai', '所选时间在此时区不存在，请换一个时间'],
    ['2025-1-05T10:00', 'Asia/Shanghai', '请选择有效的日期和时间'],
    ['2025-01-05T10:00', 'Mars/Base', '不支持的时区：Mars/Base'],
    ['2025-01-05T10:00', '+08:00', '不支持的时区：+08:00'],
    ['2025-01-05T10:00', '', '不支持的时区：'],
  ])('refuses %s in "%s"', async (local, zone, message) => {
    const { zonedLocalToUtc } = await load()
    expect(() => zonedLocalToUtc(local, zone)).toThrow(message)
  })

  it.each([
    ['America/New_York', ['2026-03-08', '2026-11-01'], 4],
    ['Europe/Berlin', ['2027-03-28', '2027-10-31'], 4],
    ['Australia/Sydney', ['2026-04-05', '2026-10-04'], 4],
    ['Australia/Lord_Howe', ['2026-04-05', '2026-10-04'], 2],
    ['America/Santiago', ['2025-04-06', '2025-09-07'], 4],
  ])('agrees with Intl on every quarter of an hour when the clocks of %s change', async (zone, days, skippedCount) => {
    const { instantToZonedInput, zonedLocalToUtc } = await load()
    const clock = new Intl.DateTimeFormat('sv-SE', { timeZone: zone, dateStyle: 'short', timeStyle: 'short' })
    const shownAt = (instant: number) => clock.format(instant).replace(' ', 'T')
    const quarters = (from: number, hours: number) =>
      Array.from({ length: hours * 4 }, (_, n) => from + (n * HOUR_MS) / 4)
    const skipped: string[] = []

    for (const midnight of days.map(day => Date.parse(day))) {
      const instants = quarters(midnight - 24 * HOUR_MS, 72)
      const shown = instants.map(shownAt)
      expect(instants.map(instant => instantToZonedInput(new Date(instant).toISOString(), zone))).toEqual(shown)

      for (const local of quarters(midnight - 2 * HOUR_MS, 26).map(time => new Date(time).toISOString().slice(0, 16))) {
        if (shown.includes(local)) {
          expect(shownAt(Date.parse(zonedLocalToUtc(local, zone)))).toBe(local)
        } else {
          skipped.push(local)
          expect(() => zonedLocalToUtc(local, zone)).toThrow('不存在')
        }
      }
    }
    expect(skipped).toHaveLength(skippedCount)
  })

  it.each([
    ['2025-06-01T16:30:00Z', undefined, '2025/06/02 00:30'],
    ['2025-06-01T16:30:00Z', 'Mars/Base', '—'],
    ['不久', undefined, '不久'],
    [null, undefined, '—'],
  ])('shows %s in %s as %s', async (value, zone, text) => {
    expect((await load()).formatDateInZone(value, zone)).toBe(text)
  })
})
