export interface TickSource {
  market: 'stock' | 'future'
  symbol: string
  /** The product of a future, such as "RB". */
  underlyingSymbol?: string
  assetType?: 'etf'
}

function productOf(symbol: string): string {
  const code = symbol.split('.')[0].replace(/_DOMINANT$/i, '')
  return (/^[a-z]+/i.exec(code)?.[0] ?? code).trim()
}

/** A futures topic carries every contract of its product. */
export function destinationOf({ market, symbol, underlyingSymbol, assetType }: TickSource): string {
  const segment = market === 'stock' ? (assetType ?? market) : market
  const code = market === 'future' ? underlyingSymbol?.trim() || productOf(symbol) : symbol.trim()
  return `/topic/liveData/${segment}_tick_${code.toUpperCase()}`
}
