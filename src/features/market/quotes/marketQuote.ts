/** Quotes of one instrument. Each field is the first of its keys that is present, even when that one is useless. */
import type { Market, MarketInstrument } from '@/services/api/records/market'
import { firstPresent } from '@/services/realtime/research/researchValue'
import { textOf, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { hasBookLevels, readBook } from './book'
import { parseMarketTime, toNonNegativeOrNull, toPositiveOrNull } from './looseValues'
import type { MarketBook, MarketQuote } from './types'

const CONTRACT_CODE = /^[A-Z]+\d{3,4}$/
/**
 * The second separator must repeat the first: 2025-05-14 and 20250514 pass, 2025-0514 does not.
 * Only the shape is checked, not whether the day exists.
 */
const TRADING_DATE = /^\d{4}(-?)\d\d\1\d\d$/
const MAX_AHEAD_MS = 60_000

/**
 * A missing value becomes a text such as UNDEFINED, so callers have to supply a fallback or
 * compare with something that can't equal it.
 */
const canonical = (code: unknown) => String(code).trim().toUpperCase()
const withoutExchange = (code: unknown) => canonical(code).split('.')[0]

const instrumentSymbol = (instrument: MarketInstrument) => instrument.symbol.trim()

/**
 * `||` lets an empty `dominant_id` fall through to `trading_code`. The exchange is cut off, as in
 * RB2510.SHF to RB2510, and an empty result becomes null.
 */
export function futuresContractCode({ dominant_id, trading_code }: MarketInstrument): string | null {
  return withoutExchange(dominant_id || trading_code || '') || null
}

const idOf = (record: UnknownRecord) =>
  firstPresent(record, ['symbol', 'code', 'ticker', 'instrumentId', 'tradingCode', 'contract'])

function isOfInstrument(record: UnknownRecord, market: Market, instrument: MarketInstrument): boolean {
  // A stock record that names no instrument counts as the instrument's own, because its symbol is
  // the fallback.
  if (market !== 'future') return canonical(idOf(record) ?? instrument.symbol) === canonical(instrument.symbol)
  // One topic carries every contract of a product.
  const code = futuresContractCode(instrument) ?? ''
  const contract = firstPresent(record, ['tradingCode', 'trading_code', 'contract', 'code', 'symbol', 'instrumentId'])
  // The code needs its digits here: an empty code would match an empty contract, and a record
  // without a contract must be refused.
  return CONTRACT_CODE.test(code) && withoutExchange(contract) === code
}

function bookOf(record: UnknownRecord): MarketBook {
  // Levels start at 1 and lists at 0. Once there is a list, the single keys such as `ask1` are not
  // looked at, even for a level beyond its end.
  const atLevel = (list: unknown, level: number, ...keys: string[]) =>
    Array.isArray(list) ? list[level - 1] : firstPresent(record, keys)
  return readBook((side, level) => {
    const volumes = firstPresent(record, [`${side}_volumes`, `${side}Volumes`])
    return [
      atLevel(record[`${side}s`], level, `${side}${level}`, `${side}_price_${level}`),
      atLevel(volumes, level, `${side}Vol${level}`, `${side}_volume_${level}`),
    ]
  })
}

/** Any other text would count as a later day than every real one, and no quote after it would be taken. */
function tradingDateIn(record: UnknownRecord): string | null {
  const date = textOf(firstPresent(record, ['tradingDate', 'trading_date'])) ?? ''
  return TRADING_DATE.test(date) ? date : null
}

/**
 * Prices must be above zero, while volumes, amounts and counts may be zero. Whatever fails its
 * check becomes null, and the quote is built all the same.
 */
function quoteOf(record: UnknownRecord, symbol: string, timestamp: number): MarketQuote {
  const positive = (...keys: string[]) => toPositiveOrNull(firstPresent(record, keys))
  const nonNegative = (...keys: string[]) => toNonNegativeOrNull(firstPresent(record, keys))
  return {
    symbol,
    timestamp,
    price: positive('lastPrice', 'price', 'close', 'last_price'),
    previousClose: positive('preClose', 'previousClose', 'pre_close', 'prev_close'),
    previousSettlement: positive('preSettlement', 'previousSettlement', 'pre_settlement'),
    cumulativeVolume: nonNegative('volume', 'totalVolume', 'total_volume'),
    tradeVolume: nonNegative('tradeVolume', 'trade_volume', 'lastVolume', 'last_volume', 'tickVolume'),
    cumulativeAmount: nonNegative('amount', 'turnover', 'totalAmount'),
    open: positive('open', 'openPrice'),
    high: positive('high', 'highPrice'),
    low: positive('low', 'lowPrice'),
    openInterest: nonNegative('openInterest', 'open_interest', 'position'),
    tradingDate: tradingDateIn(record),
    orderCount: nonNegative('orderCount', 'order_count', 'orders', 'tradeCount'),
    ...bookOf(record),
  }
}

/**
 * Checks the instrument, then the time, then the content, and gives null at the first that fails.
 * There is no fallback to the present time, since quotes are ordered by their timestamps.
 */
export function normalizeQuote(record: UnknownRecord, market: Market, instrument: MarketInstrument) {
  if (!isOfInstrument(record, market, instrument)) return null
  const timestamp = parseMarketTime(firstPresent(record, ['tickTime', 'datetime', 'timestamp', 'time', 'date']))
  if (timestamp === null || timestamp > Date.now() + MAX_AHEAD_MS) return null

  const quote = quoteOf(record, textOf(idOf(record)) ?? canonical(instrument.symbol), timestamp)
  const namesBook = firstPresent(record, ['asks', 'bids', 'ask1', 'bid1', 'ask_price_1', 'bid_price_1']) !== undefined
  // A quote without a price is kept when it names a book, because the live day takes book and
  // price separately. Naming a key is enough here; whether the levels hold anything is checked
  // there.
  return quote.price !== null || namesBook ? quote : null
}

/**
 * Only the trading date is passed on to `quoteOf`, so the price and the day's figures stay null
 * and just the book gets this time. A book without any level is not worth a quote and gives null.
 */
function bookOnlyQuote(reply: UnknownRecord, instrument: MarketInstrument): MarketQuote | null {
  const time = firstPresent(reply, ['updated_at', 'updatedAt', 'tick_time', 'tickTime', 'close_time', 'closeTime'])
  const timestamp = parseMarketTime(time)
  const book = bookOf(reply)
  if (timestamp === null || !hasBookLevels(book)) return null
  return { ...quoteOf({ trading_date: reply.trading_date }, instrumentSymbol(instrument), timestamp), ...book }
}

/** A closing reply whose price has no usable time still gives its book. */
export function normalizeCloseQuote(
  reply: UnknownRecord,
  market: Market,
  instrument: MarketInstrument,
): MarketQuote | null {
  // Unlike a live record, a closing reply has to name its instrument, even for a stock.
  const symbol = reply.symbol || reply.code
  if (!symbol) return null
  // A future without a contract code gives null on the right, which no text equals, so its replies
  // are refused.
  const isOwn =
    market === 'future'
      ? withoutExchange(symbol) === futuresContractCode(instrument)
      : canonical(symbol) === canonical(instrument.symbol)
  if (!isOwn) return null

  // Copies the reply's spellings to the keys that `normalizeQuote` reads. The closing time is left
  // out on purpose of the price's time: it serves `bookOnlyQuote` alone.
  const record = {
    ...reply,
    tickTime: firstPresent(reply, ['tickTime', 'tick_time', 'updated_at', 'updatedAt']),
    preClose: firstPresent(reply, ['preClose', 'previous_close']),
    preSettlement: firstPresent(reply, ['preSettlement', 'previous_settlement']),
  }
  const quote = normalizeQuote(record, market, instrument) ?? bookOnlyQuote(reply, instrument)
  const closeTime = textOf(firstPresent(reply, ['close_time', 'closeTime'])) ?? null
  // `isClose` is what keeps the snapshot from calling this quote realtime, however recent its
  // timestamp is.
  return quote && { ...quote, isClose: true, closeTime, depth: toNumberOrNull(reply.depth) ?? undefined }
}
