/** What was paid in a bar, and the average price that follows from it. */
import type { Market, MarketBar } from '@/services/api/records/market'

/** Units per lot: 1 for what is counted in shares, null for a future that does not say. */
export function multiplierOf(market: Market, contractMultiplier: number | undefined): number | null {
  if (market !== 'future') return 1
  return contractMultiplier !== undefined && contractMultiplier > 0 ? contractMultiplier : null
}

function estimatedTurnover({ close, volume }: MarketBar, multiplier: number): number | null {
  return volume !== null && volume >= 0 && close > 0 ? close * volume * multiplier : null
}

export function barTurnover(bar: MarketBar, multiplier: number | null): { value?: number; estimated: boolean } {
  const { turnover, volume } = bar
  if (turnover !== null && (turnover > 0 || (turnover === 0 && volume === 0))) {
    return { value: turnover, estimated: false }
  }
  const value = multiplier ? estimatedTurnover(bar, multiplier) : null
  return value === null ? { estimated: false } : { value, estimated: true }
}

/** The average price up to each bar. It ends for good at a bar whose volume and turnover contradict each other. */
export function cumulativeVwap(bars: readonly MarketBar[], multiplier = 1): { vwap?: number }[] {
  let totalVolume = 0
  let totalAmount = 0
  let hasEnded = false
  return bars.map(({ volume, turnover }) => {
    if (volume === null || turnover === null || volume < 0 || turnover < 0 || volume > 0 !== turnover > 0) {
      hasEnded = true
      return {}
    }
    totalVolume += volume
    totalAmount += turnover / multiplier
    return hasEnded || totalVolume === 0 ? {} : { vwap: totalAmount / totalVolume }
  })
}

export function estimatedVwap(bars: readonly MarketBar[], multiplier = 1): { vwap?: number }[] {
  const estimated = bars.map(bar => ({ ...bar, turnover: estimatedTurnover(bar, multiplier) }))
  return cumulativeVwap(estimated, multiplier)
}
