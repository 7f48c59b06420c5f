export const ResearchMarkets = [
  { id: 'stock', name: '股票' },
  { id: 'etf', name: 'ETF' },
  { id: 'future', name: '期货' },
] as const

/** Any other id counts as stocks. */
export function knownMarket(id: unknown) {
  return ResearchMarkets.find(market => market.id === id) ?? ResearchMarkets[0]
}

export function marketLabel(id: unknown): string {
  return knownMarket(id).name
}
