/** The market data calls. Each reply is read here into its record; an entry that makes no sense is left out. */
import { filledText, isNonBlankText, numberOf, recordsIn, type UnknownRecord } from '@/utils/values'
import { apiRequest } from '../http'
import { entriesOf, recordOf } from '../listReply'
import {
  SnapshotNumberKeys,
  type Market,
  type MarketBar,
  type MarketContext,
  type MarketContextItem,
  type MarketInstrument,
  type MarketInstrumentPage,
  type MarketIntraday,
  type MarketPeriod,
  type MarketSnapshot,
} from '../records/market'
import { buildQueryString } from '../requestUrl'
import type { Query } from './calls'

/**
 * Replaces the configured time-out for market calls; the guard of the request layer then fires at
 * 38,000 ms.
 */
const TIMEOUT_MS = 30_000
const KLINE_COUNT = 160

/**
 * Returns the body unchecked, because `closeQuote` accepts an empty one. The other calls go
 * through `marketApiGet`, which fails on anything but a record.
 */
function request(kind: string, market: Market, query: Query): Promise<unknown> {
  return apiRequest(`/api/market/${kind}?${buildQueryString({ market, ...query })}`, { timeout: TIMEOUT_MS })
}

async function marketApiGet(kind: string, market: Market, query: Query): Promise<UnknownRecord> {
  return recordOf(await request(kind, market, query))
}

/**
 * Only the symbol is indispensable; a missing name falls back to it. Null makes `entriesOf` drop
 * the entry, while `context` hands it on as a missing instrument.
 */
function instrumentOf(record: UnknownRecord): MarketInstrument | null {
  if (!isNonBlankText(record.symbol)) return null
  return {
    symbol: record.symbol,
    name: filledText(record.name) ?? record.symbol,
    exchange: filledText(record.exchange),
    dominant_id: filledText(record.dominant_id),
    trading_code: filledText(record.trading_code),
    underlying_symbol: filledText(record.underlying_symbol),
    contract_multiplier: numberOf(record.contract_multiplier),
    trading_hours: filledText(record.trading_hours),
  }
}

/**
 * The time and the four prices are required, so they become NaN when unreadable and void the bar
 * below. Volume and turnover may be missing and become null.
 */
function barOf(record: UnknownRecord): MarketBar | null {
  const bar = {
    timestamp: numberOf(record.timestamp) ?? NaN,
    open: numberOf(record.open) ?? NaN,
    high: numberOf(record.high) ?? NaN,
    low: numberOf(record.low) ?? NaN,
    close: numberOf(record.close) ?? NaN,
    volume: numberOf(record.volume) ?? null,
    turnover: numberOf(record.turnover) ?? null,
    partial: record.partial === true,
  }
  // One sum tests five values, since a single NaN spoils it: a bar without `close` gives NaN and
  // is dropped. Going through `Date` also refuses timestamps outside the range that a date can
  // hold.
  return Number.isFinite(new Date(bar.timestamp).getTime() + bar.open + bar.high + bar.low + bar.close) ? bar : null
}

function contextItemOf(item: UnknownRecord): MarketContextItem {
  return {
    key: filledText(item.key),
    value: numberOf(item.value),
    value_unit: filledText(item.value_unit),
    text: filledText(item.text),
    detail: filledText(item.detail),
    date: filledText(item.date),
    ratio: numberOf(item.ratio),
    change: numberOf(item.change),
    severity: filledText(item.severity),
  }
}

export const marketApi = {
  async instruments(
    market: Market,
    query: { q: string; offset: number; limit: number },
  ): Promise<MarketInstrumentPage> {
    const reply = await marketApiGet('instruments', market, query)
    const items = entriesOf(reply.items, instrumentOf)
    // Without a usable total, the readable items are counted: 20 entries of which one has no
    // symbol give 19.
    return { items, total: numberOf(reply.total) ?? items.length, next_offset: numberOf(reply.next_offset) ?? null }
  },

  async context(market: Market, symbol: string): Promise<MarketContext> {
    const reply = await marketApiGet('context', market, { symbol })
    // A reply without sections counts as having none, whereas a missing `items` in `instruments`
    // fails as malformed.
    const sections = entriesOf(reply.sections ?? [], ({ key, items }) => ({
      key: String(key),
      items: recordsIn(items).map(contextItemOf),
    }))
    // The instrument's fields lie at the top level of the reply, beside the sections. Without a
    // symbol it is null and the sections still show.
    return { instrument: instrumentOf(reply), sections, partial: reply.partial === true }
  },

  async snapshot(market: Market, symbol: string): Promise<MarketSnapshot> {
    const reply = await marketApiGet('snapshot', market, { symbol })
    const numbers = Object.fromEntries(SnapshotNumberKeys.map(key => [key, numberOf(reply[key])]))
    // The order matters: the numbers read above must overwrite the raw values of the reply, or an
    // unreadable one would slip through. Fields outside `SnapshotNumberKeys` and the date pass on
    // as they came.
    return { ...reply, ...numbers, trading_date: filledText(reply.trading_date) }
  },

  /** In one of the loose forms of the broker's quotes; empty when there is none. */
  async closeQuote(market: Market, symbol: string): Promise<UnknownRecord> {
    // An empty body such as null becomes an empty record before the check, which would otherwise
    // refuse it. Other text still fails as malformed.
    return recordOf((await request('close-quote', market, { symbol })) || {})
  },

  // An empty list of bars is accepted, but a missing list, or one in which no bar is readable,
  // fails the whole call. The two previous prices are optional.
  async intraday(market: Market, symbol: string): Promise<MarketIntraday> {
    const reply = await marketApiGet('intraday', market, { symbol })
    return {
      trading_date: filledText(reply.trading_date),
      bars: entriesOf(reply.bars, barOf),
      prev_close: numberOf(reply.prev_close),
      prev_settlement: numberOf(reply.prev_settlement),
    }
  },

  // Asks for 160 bars and returns the readable ones in the order of the reply, so there may be
  // fewer.
  async klines(market: Market, symbol: string, period: MarketPeriod): Promise<MarketBar[]> {
    const reply = await marketApiGet('klines', market, { symbol, period, limit: KLINE_COUNT })
    return entriesOf(reply.bars, barOf)
  },
}
