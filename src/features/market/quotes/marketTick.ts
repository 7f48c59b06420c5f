/*
 * Turns a realtime payload, bare or wrapped in `data`, into a tick, or null when it finds no
 * positive price. Blank text reads as zero, so a blank `lastPrice` ends the search and the tick is
 * dropped, even if `price` holds a number.
 */
import { isRecord } from '@/utils/values'
import { hasBookLevels, readBook } from './book'
import { firstFiniteNumber, firstNonEmptyText, parseMarketTime } from './looseValues'
import type { MarketTick } from './types'

/** Each field is the first of its keys that reads as a number. */
export function normalizeMarketTick(payload: unknown): MarketTick | null {
  if (!isRecord(payload)) return null
  const record = isRecord(payload.data) ? payload.data : payload
  const numberAt = (...keys: string[]) => firstFiniteNumber(...keys.map(key => record[key]))
  const textAt = (...keys: string[]) => firstNonEmptyText(...keys.map(key => record[key]))

  const price = numberAt('lastPrice', 'price', 'close', 'last_price')
  if (price === null || price <= 0) return null

  // A time written as text gives no number and a blank one gives 0; in both cases `||` moves on to
  // the text.
  const time = numberAt('tickTime', 'datetime', 'timestamp', 'time', 'date') || textAt('datetime', 'tickTime', 'time')
  // A tick whose time can't be read is stamped with the present, where a quote would be refused.
  const timestamp = parseMarketTime(time) ?? Date.now()
  const book = readBook((side, level) => [numberAt(`${side}${level}`), numberAt(`${side}Vol${level}`)])

  return {
    symbol: textAt('symbol', 'code', 'ticker', 'instrumentId'),
    tradingCode: textAt('tradingCode', 'trading_code', 'contract'),
    timestamp,
    price,
    open: numberAt('open', 'openPrice'),
    high: numberAt('high', 'highPrice'),
    low: numberAt('low', 'lowPrice'),
    previousClose: numberAt('preClose', 'previousClose', 'pre_close'),
    previousSettlement: numberAt('preSettlement', 'previousSettlement', 'pre_settlement'),
    cumulativeVolume: numberAt('volume', 'totalVolume', 'total_volume'),
    cumulativeAmount: numberAt('amount', 'turnover', 'totalAmount'),
    openInterest: numberAt('openInterest', 'open_interest', 'position'),
    level1: hasBookLevels(book) ? { ...book, updatedAt: timestamp, source: 'realtime' } : null,
  }
}
