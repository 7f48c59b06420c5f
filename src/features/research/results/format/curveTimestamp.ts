import type { ResearchAssetKind } from '@/services/api/records/research'
import { valueText } from './looseValues'
import { beijingIsoText, isCalendarDay, parseResearchTime, withDateDashes } from './researchTime'

/** A smaller number counts seconds, not milliseconds. */
const MILLISECONDS_FROM = 10_000_000_000
const EARLIEST = Date.UTC(1900, 0, 1)
const END = Date.UTC(2101, 0, 1)

function instantOfNumber(number: number): number | null {
  const instant = Math.abs(number) < MILLISECONDS_FROM ? number * 1000 : number
  return instant >= EARLIEST && instant < END ? instant : null
}

function wallTime(instant: number | null): string | null {
  return (instant !== null && beijingIsoText(instant).replace('T', ' ')) || null
}

/**
 * One spelling for each time on the curves of a tuning, so that they can share an axis and be sorted as texts.
 * Factor curves are daily; those of strategies keep the market's time of day.
 */
export function normalizeResearchTimestamp(value: unknown, kind: ResearchAssetKind): string | null {
  if (kind !== 'factor' && typeof value === 'number') return wallTime(instantOfNumber(value))

  const text = withDateDashes(valueText(value).trim()).replace(/^(\d{4})\/(\d{2})\/(\d{2})/, '$1-$2-$3')
  const day = /^\d{4}-\d{2}-\d{2}(?=$|[T ])/.exec(text)?.[0]
  if (!day || !isCalendarDay(day)) return null
  if (kind === 'factor' || text === day) return day
  return /^.{11}24:[\d:.]*$/.test(text) ? null : wallTime(parseResearchTime(text))
}
