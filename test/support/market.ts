/** Small market records, on Wednesday 14 May 2025 unless a date is given. */
import { normalizeQuote } from '@/features/market/quotes/marketQuote'
import type { MarketBar, MarketInstrument } from '@/services/api/records/market'

export const STOCK: MarketInstrument = { symbol: '600001.SH', name: '示例股份' }
export const FUTURE: MarketInstrument = { symbol: 'RB_DOMINANT.SHFE', name: '示例钢主力', dominant_id: 'rb2510.SHF' }

/** Beijing time: "10:05:25" or "05-16 21:00". */
export function at(text: string): number {
  // A text without a space gets the default day: "10:05:25" becomes "2025-05-14T10:05:25+08:00".
  // The fixed offset keeps the result independent of the machine's time zone.
  return Date.parse(`2025-${(text.includes(' ') ? text : `05-14 ${text}`).replace(' ', 'T')}+08:00`)
}

/**
 * A flat bar, with all four prices at `close`. Fields are laid over the finished record, so a
 * changed `volume` does not change `turnover`: close 10 still gives 1000.
 */
export function aBar(time: string, close: number, fields: Partial<MarketBar> = {}): MarketBar {
  return {
    timestamp: at(time),
    open: close,
    high: close,
    low: close,
    close,
    volume: 100,
    turnover: 100 * close,
    ...fields,
  }
}

export function aQuote(time: string, lastPrice: number | null, fields: object = {}) {
  return normalizeQuote({ tickTime: at(time), lastPrice, ...fields }, 'stock', STOCK)!
}
