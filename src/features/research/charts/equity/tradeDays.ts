import { recordsIn, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { valueText } from '../../results/format/looseValues'
import { beijingDay, parseResearchTime } from '../../results/format/researchTime'

export interface TradeDay extends UnknownRecord {
  /** YYYY-MM-DD */
  day: string
  ts: number
  equity: number
}

/** One record a day, oldest first. Days that cannot be placed on the curve are left out. */
export function dailyTradeDays(list: unknown): TradeDay[] {
  const byDay = new Map<string, TradeDay>()
  for (const entry of recordsIn(list)) {
    const ts = parseResearchTime(entry.ts) ?? parseResearchTime(entry.day)
    const day = valueText(entry.day) || beijingDay(ts)
    const equity = toNumberOrNull(entry.equity)
    if (ts !== null && day && equity !== null) byDay.set(day, { ...entry, day, ts, equity })
  }
  return [...byDay.values()].sort((a, b) => a.ts - b.ts)
}

export function tradeCount(value: unknown): number {
  return Math.max(0, Math.floor(toNumberOrNull(value) ?? 0))
}

export type TradedSide = 'buy' | 'sell' | 'both'

/** Null for a day on which nothing was bought or sold. */
export function tradedSide(day: TradeDay): TradedSide | null {
  const hasSells = tradeCount(day.sell_count) > 0
  if (tradeCount(day.buy_count) > 0) return hasSells ? 'both' : 'buy'
  return hasSells ? 'sell' : null
}
