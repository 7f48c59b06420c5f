export const DAYS_PER_YEAR = 252
export const RISK_FREE_RATE = 0.02

export function round(value: number, decimals = 6): number {
  return Math.round(value * 10 ** decimals) / 10 ** decimals || 0
}

/** Zero where there is nothing to divide by: a result must never hold NaN. */
export function ratio(dividend: number, divisor: number): number {
  return Math.abs(divisor) > 1e-12 ? dividend / divisor : 0
}

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0)
}

export function mean(values: readonly number[]): number {
  return ratio(sum(values), values.length)
}

export function deviation(values: readonly number[]): number {
  const centre = mean(values)
  return Math.sqrt(ratio(sum(values.map(value => (value - centre) ** 2)), values.length - 1))
}

export function correlation(first: readonly number[], second: readonly number[]): number {
  const [firstMean, secondMean] = [mean(first), mean(second)]
  let [product, firstSquares, secondSquares] = [0, 0, 0]
  for (let index = 0; index < first.length; index += 1) {
    const a = first[index] - firstMean
    const b = second[index] - secondMean
    product += a * b
    firstSquares += a * a
    secondSquares += b * b
  }
  return ratio(product, Math.sqrt(firstSquares * secondSquares))
}

/** The positions of the values, from that of the smallest to that of the largest. */
export function ascendingOrder(values: readonly number[]): number[] {
  return values.map((_, index) => index).sort((a, b) => values[a] - values[b])
}

export function ranks(values: readonly number[]): number[] {
  const ranked = new Array<number>(values.length)
  ascendingOrder(values).forEach((position, rank) => (ranked[position] = rank))
  return ranked
}

/** The value of one yuan after each of the returns. */
export function compound(returns: readonly number[]): number[] {
  let value = 1
  return returns.map(change => (value *= 1 + change))
}

export function runningSum(values: readonly number[]): number[] {
  let total = 0
  return values.map(value => (total += value))
}

/** The figures of a curve of daily values that began at `start`. The drawdown is negative. */
export function performanceOf(values: readonly number[], start: number) {
  const returns = values.map((value, index) => ratio(value, values[index - 1] ?? start) - 1)
  const growth = (values[values.length - 1] ?? start) / start
  const annual = Math.max(0, growth) ** ratio(DAYS_PER_YEAR, values.length) - 1
  const volatility = deviation(returns) * Math.sqrt(DAYS_PER_YEAR)
  const downside = Math.sqrt(mean(returns.map(change => Math.min(0, change) ** 2)) * DAYS_PER_YEAR)

  let [peak, drawdown] = [start, 0]
  for (const value of values) {
    peak = Math.max(peak, value)
    drawdown = Math.min(drawdown, value / peak - 1)
  }
  return {
    total_return: round(growth - 1),
    annual_return: round(annual),
    max_drawdown: round(drawdown),
    volatility: round(volatility),
    sharpe: round(ratio(annual - RISK_FREE_RATE, volatility), 4),
    sortino: round(ratio(annual - RISK_FREE_RATE, downside), 4),
    kama_ratio: round(ratio(annual, -drawdown), 4),
  }
}

/** At most `limit` of the items, evenly spread, with the first and the last. */
export function sample<Item>(items: readonly Item[], limit: number): Item[] {
  if (items.length <= limit) return [...items]
  return Array.from({ length: limit }, (_, index) => items[Math.round((index * (items.length - 1)) / (limit - 1))])
}
