export type Market = 'stock' | 'etf' | 'future'

export type MarketPeriod = 'intraday' | '1m' | '5m' | '15m' | '60m' | '1d' | '1w' | '1M'

export interface MarketInstrument {
  /** For a future the continuous symbol, such as "RB_DOMINANT.SHFE". */
  symbol: string
  name: string
  exchange?: string
  /** The contract that the continuous symbol stands for now, such as "RB2510.SHF". */
  dominant_id?: string
  trading_code?: string
  underlying_symbol?: string
  contract_multiplier?: number
  /** Such as "21:00-23:00,09:00-10:15". */
  trading_hours?: string
}

export interface MarketInstrumentPage {
  items: MarketInstrument[]
  total: number
  next_offset: number | null
}

export interface MarketBar {
  /** Bars of minutes carry the time of their end. */
  timestamp: number
  open: number
  high: number
  low: number
  close: number
  /** Shares, or lots of a future. */
  volume: number | null
  /** Yuan. */
  turnover: number | null
  /** A week or month of which only a part is known. */
  partial?: boolean
}

export interface MarketIntraday {
  trading_date?: string
  bars: MarketBar[]
  prev_close?: number
  prev_settlement?: number
}

export const SnapshotNumberKeys = [
  'as_of',
  'last_price',
  'change',
  'change_pct',
  'open',
  'high',
  'low',
  'prev_close',
  'previous_settlement',
  'settlement',
  'limit_up',
  'limit_down',
  'volume',
  'amount',
  'average_volume_5d',
  'open_interest',
  'open_interest_change',
  'contract_multiplier',
  'total_shares',
  'float_shares',
  'free_float_shares',
  'total_market_cap',
  'float_market_cap',
  'free_float_market_cap',
  'pe_static',
  'pe_ttm',
  'pb',
  'ps_ttm',
  'dividend_yield_ttm',
] as const

/** The named numbers are calculated with; all other fields are only shown. Here `turnover` is a rate in percent. */
export type MarketSnapshot = Partial<Record<(typeof SnapshotNumberKeys)[number], number | null>> & {
  trading_date?: string
  [field: string]: unknown
}

export interface MarketContextItem {
  key?: string
  value?: number
  value_unit?: string
  text?: string
  detail?: string
  date?: string
  ratio?: number
  change?: number
  severity?: string
}

export interface MarketContext {
  /** The reply also describes the instrument, unless it names no symbol. */
  instrument: MarketInstrument | null
  sections: { key: string; items: MarketContextItem[] }[]
  partial: boolean
}
