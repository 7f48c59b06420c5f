/*
 * Serves the searchable list of instruments, one market at a time. A request picks the market,
 * turns each instrument into its public record, filters the records by the search text and cuts
 * out a page. Futures also carry the contract that counts as dominant on the current market day,
 * so their records change with the calendar.
 */
import { limitOf, offsetOf } from '../core/paging'
import type { Routes } from '../core/routes'
import { marketDay } from '../core/time'
import { instrumentsOf, type Instrument } from './instruments'

const ExchangeSuffixes: Record<string, string> = { SHFE: 'SHF', DCE: 'DCE', CZCE: 'CZC' }

/** The most traded contract: the next of January, May and October that is more than a month away. */
export function dominantContract({ product }: Instrument, day = marketDay()): string {
  const [year, month] = [Number(day.slice(2, 4)), Number(day.slice(5, 7))]
  // "2025-03-10" gives year 25 and month 3, hence 2505; April to August give 2510.
  if (month < 9) return `${product}${year}${month < 4 ? '05' : '10'}`
  // September to November give January of the next year, and December, too close to January, gives
  // May: "2025-12-01" leads to 2605.
  return `${product}${year + 1}${month < 12 ? '01' : '05'}`
}

export function instrumentRecord(instrument: Instrument) {
  const { symbol, name, market, exchange } = instrument
  if (market !== 'future') return { symbol, name, market, exchange }
  return {
    symbol,
    name,
    market,
    exchange,
    dominant_id: `${dominantContract(instrument)}.${ExchangeSuffixes[exchange]}`,
    trading_code: dominantContract(instrument),
    underlying_symbol: instrument.product,
    contract_multiplier: instrument.multiplier,
    trading_hours: instrument.tradingHours,
  }
}

export function serveInstruments(routes: Routes): void {
  routes.add('GET', 'market/instruments', ({ query }) => {
    const wanted = (query.get('q') ?? '').trim().toLowerCase()
    const found = instrumentsOf(query.get('market') ?? 'stock')
      .map(instrumentRecord)
      .filter(({ symbol, name, trading_code = '' }) =>
        `${symbol} ${name} ${trading_code}`.toLowerCase().includes(wanted),
      )
    const offset = offsetOf(query)
    const end = offset + limitOf(query, 50)
    // The total counts all matches, not just this page. With 60 matches read 50 at a time,
    // `next_offset` is 50 and then null.
    return { items: found.slice(offset, end), total: found.length, next_offset: end < found.length ? end : null }
  })
}
