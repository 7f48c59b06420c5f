export interface MarketBookLevel {
  price: number | null
  volume: number | null
}

/** Five levels on each side, the best first. */
export interface MarketBook {
  asks: MarketBookLevel[]
  bids: MarketBookLevel[]
}

interface DayFigures {
  open: number | null
  high: number | null
  low: number | null
  previousClose: number | null
  previousSettlement: number | null
  cumulativeVolume: number | null
  cumulativeAmount: number | null
  openInterest: number | null
}

/** Any message of the broker that has a price. */
export interface MarketTick extends DayFigures {
  symbol: string
  tradingCode: string
  timestamp: number
  price: number
  level1: (MarketBook & { updatedAt: number; source: 'realtime' }) | null
}

/** A message or closing reply that is known to be of the instrument on the screen. It may hold only a book. */
export interface MarketQuote extends DayFigures, MarketBook {
  symbol: string
  timestamp: number
  price: number | null
  tradeVolume: number | null
  tradingDate: string | null
  orderCount: number | null
  isClose?: true
  closeTime?: string | null
  depth?: number
}
