/** Believable results for the charts page, the same at every start. */

let seed = 20240102
/**
 * Gives a number between 0 and 1 and moves the shared seed on. The samples are therefore fixed by
 * the order of calls while the module loads: one more call changes every random value after it.
 * The product stays below 2 ** 53, so it is exact.
 */
const uniform = () => (seed = (seed * 16807) % 2147483647) / 2147483647
/**
 * Between -2 and 2, around 0, and mostly near it.
 */
const noise = () => uniform() + uniform() + uniform() + uniform() - 2
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index)

/**
 * Weekdays alone: Sunday is 0 and Saturday 6, both 0 modulo 6. The 340 calendar days leave 244,
 * and the indexes used below must stay under that.
 */
const days = numbers(340)
  .map(offset => new Date(Date.UTC(2024, 0, 2 + offset)))
  .filter(date => date.getUTCDay() % 6 !== 0)
  .map(date => date.toISOString().slice(0, 10))

/**
 * One value for each day. The first is `start` itself and draws no noise.
 */
function walk(start: number, drift: number, swing: number) {
  let value = start
  return days.map((_, index) => (value *= index === 0 ? 1 : 1 + drift + swing * noise()))
}

const chart = (labels: unknown[], series: [name: string, data: unknown[]][]) => ({
  x: [{ data: labels }],
  y: series.map(([name, data]) => ({ name, data })),
})

/**
 * The drift rises with the rank, from -0.0006 a day for `group_1` to 0.0014 for `long_short`.
 * Taking 1 off makes each line start at 0. A second call gives other lines, as the seed has moved
 * on.
 */
const groupReturns = () =>
  chart(
    days,
    ['group_1', 'group_2', 'group_3', 'group_4', 'group_5', 'long_short'].map((name, rank) => [
      name,
      walk(1, (rank - 1.5) * 0.0004, 0.01).map(value => value - 1),
    ]),
  )

function icCharts() {
  const lags = numbers(12).map(lag => lag + 1)
  // From -0.225 to 0.275 in steps of 0.025, around the peak of `density` at 0.03.
  const bins = numbers(21).map(bin => (bin - 9) * 0.025)
  const density = (ic: number) => 4 * Math.exp(-(((ic - 0.03) / 0.14) ** 2))
  const daily = days.map(() => 0.03 + 0.16 * noise())
  // Adds up the same `daily` values that the first series shows, so the two lines agree.
  let sum = 0
  return {
    ic_decay_chart: chart(lags, [['factor.axis.ic_value', lags.map(lag => 0.06 / lag - 0.008)]]),
    ic_den_chart: chart(bins, [
      ['factor.series.density', bins.map(ic => density(ic) * (1 + 0.3 * noise()))],
      ['factor.series.density', bins.map(density)],
    ]),
    ic_seq_chart: chart(days, [
      ['factor.series.ic', daily],
      ['factor.series.cumulative_ic', daily.map(ic => (sum += ic))],
    ]),
    ic_self_correlation_chart: chart(lags, [
      ['factor.axis.autocorrelation', lags.map(lag => 0.5 / lag + 0.1 * noise())],
      ['factor.series.lower_confidence', lags.map(() => -0.125)],
      ['factor.series.upper_confidence', lags.map(() => 0.125)],
    ]),
    rank_ic_decay_chart: chart(lags, [['factor.axis.ic_value', lags.map(() => 'NaN')]]),
  }
}

export const sampleAnalysis = {
  status: 'succeeded',
  return_chart: { return_chart: groupReturns(), excess_chart: groupReturns() },
  ic_charts: icCharts(),
}

export const sampleBacktest = {
  id: 'run-1',
  status: 'running',
  market: 'stock',
  parameters: { backtest: { init_balance: 1_000_000, standard_symbol: 'csi300' } },
}

/**
 * Shared by the points and the trade days, so both give the same equity for a day.
 */
const equity = walk(1_000_000, 0.0009, 0.014)
const pointsOf = (values: number[]) => values.map((value, index) => ({ ts: days[index], equity: value }))
const Stocks = ['贵州茅台', '宁德时代', '招商银行', '<b>中国平安</b>', '比亚迪', '长江电力']

/**
 * Takes multiples of 20 alone, as any other index finds no pair and throws. Index 40 gives the
 * third pair: no buys and 3 sells.
 */
function tradeDay(index: number) {
  const [buys, sells] = [
    [6, 5],
    [2, 0],
    [0, 3],
  ][(index / 20) % 3]
  // Buys come first. With 6 and 5, the first five stocks are bought and then sold on the same day.
  const trades = numbers(buys + sells).map(at => ({
    symbol_name: Stocks[at % Stocks.length],
    side: at < buys ? 'buy' : 'sell',
    price: 30 + 900 * uniform(),
    quantity: 100 * (at + 1),
  }))
  return { day: days[index], equity: equity[index], buy_count: buys, sell_count: sells, trades }
}

export const sampleEquityChart = {
  points: pointsOf(equity),
  benchmark: { points: pointsOf(walk(1_000_000, 0.0002, 0.012)) },
  trade_days: numbers(12).map(month => tradeDay(month * 20)),
}

const closes = walk(1680, 0, 0.025).slice(0, 90)

export const sampleKlines = {
  bars: closes.map((close, index) => {
    // Opens near the close of the day before; the first bar has none and takes its own.
    const open = (closes[index - 1] ?? close) * (1 + 0.006 * noise())
    // Moves outward from open and close, so both lie between low and high.
    const [low, high] = [Math.min(open, close) - 14 * uniform(), Math.max(open, close) + 14 * uniform()]
    return { timestamp: days[index], open, close, low, high, volume: Math.round(2e6 + 3e6 * uniform()) }
  }),
}

/**
 * Index 10 stands twice, which puts two buys on one day. The sells are at 32 and 77, and all lie
 * within the 90 bars.
 */
export const sampleMarkers = [10, 10, 32, 51, 77].map((index, at) => ({
  day: days[index],
  side: [2, 4].includes(at) ? 'sell' : 'buy',
  count: 1,
}))
