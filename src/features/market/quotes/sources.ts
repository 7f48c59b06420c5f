/** Which of several sources a figure is taken from, and what the user is told of its age. */
import type { Market, MarketSnapshot } from '@/services/api/records/market'
import { CLOCK_TOLERANCE_MS, type LiveDay } from './liveDay'
import { FRESH_MS } from './liveQuoteSnapshot'
import type { MarketQuote } from './types'

export const LIVE_BOOK = '实时盘口'

/** What rise and fall are measured against: the previous settlement of a future, else the previous close. */
export function referencePriceOf(
  { liveQuote, intraday }: LiveDay,
  closeQuote: MarketQuote | null,
  snapshot: MarketSnapshot | null,
  market: Market,
): number | null {
  const candidates =
    market === 'future'
      ? [
          liveQuote?.previousSettlement,
          intraday?.prev_settlement,
          intraday?.prev_close,
          closeQuote?.previousSettlement,
          snapshot?.previous_settlement,
        ]
      : [intraday?.prev_close, liveQuote?.previousClose, closeQuote?.previousClose, snapshot?.prev_close]
  return candidates.find(price => price != null) ?? null
}

/** Of two with the same time, the live one. */
export function newerQuote(live: MarketQuote | null, close: MarketQuote | null): MarketQuote | null {
  return close && (!live || close.timestamp > live.timestamp) ? close : live
}

export function sourceLabel({ realtime, source }: MarketSnapshot): string {
  if (realtime) return '实时成交'
  return source === 'close_quote' ? '收盘价（非实时）' : '最近价（非实时）'
}

export function bookStatus(book: MarketQuote | null, isConnected: boolean, now: number): string {
  if (!book) return isConnected ? '等待行情' : '行情未连接'
  if (book.isClose) return '收盘报价'
  const ageMs = now - book.timestamp
  return ageMs >= -CLOCK_TOLERANCE_MS && ageMs <= FRESH_MS ? LIVE_BOOK : '最近报价（非实时）'
}
