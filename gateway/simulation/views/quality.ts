/** What the trades and the orders say of an account. A figure with nothing to divide by is null. */
import { mean, round, sum } from '../../core/statistics'
import { MINUTE_MS } from '../../core/time'
import type { Fill, Order, Settlement } from '../books/books'
import { REJECT_REASON } from '../books/broker'

/**
 * A whole of zero or NaN gives null instead of an infinite or meaningless figure, while a part of
 * zero still gives 0.
 */
const share = (part: number, whole: number) => (whole ? round(part / whole) : null)
const total = (amounts: number[]) => round(sum(amounts), 2)
/**
 * Tests the closing record and not its pnl, so a close that broke even stays in as 0.
 */
const resultsOf = (fills: Fill[]) => fills.flatMap(({ closed }) => (closed ? [closed.pnl] : []))

function symbolAttribution(fills: Fill[]) {
  // One row for each code. Its pnl is null until one of its fills has closed something, which
  // keeps "nothing closed" apart from a result of 0.
  const rows = [...new Set(fills.map(fill => fill.order.code))].map(symbol => {
    const own = fills.filter(fill => fill.order.code === symbol)
    const results = resultsOf(own)
    return {
      symbol,
      count: own.length,
      cost: total(own.map(fill => fill.fee)),
      pnl: results.length ? total(results) : null,
    }
  })
  // A null pnl sorts as 0, between the winners and the losers.
  return rows.sort((a, b) => (b.pnl ?? 0) - (a.pnl ?? 0))
}

export function tradeQuality(fills: Fill[], days: Settlement[]) {
  const results = resultsOf(fills)
  // A result of exactly 0 is neither, yet counts among the closes: 5, 0 and -3 give a win rate of
  // one third.
  const [wins, losses] = [results.filter(pnl => pnl > 0), results.filter(pnl => pnl < 0)]
  // Losses are made positive here, so the profit factor comes out positive.
  const [grossProfit, grossLoss] = [total(wins), total(losses.map(Math.abs))]
  // Runs from the opening to the time of the closing order, in milliseconds; the average below is
  // in minutes.
  const heldMs = fills.flatMap(({ order, closed }) => (closed ? [order.at - closed.openedAt] : []))
  // Later divided by the summed equity of the days, so fills and days must cover the same range:
  // 300 traded over three days of 1000 each gives 0.1.
  const turnover = total(fills.map(fill => fill.amount))
  return {
    tradeCount: fills.length,
    closeCount: results.length,
    winCount: wins.length,
    winRate: share(wins.length, results.length),
    profitLossRatio: share(mean(wins), -mean(losses)),
    profitFactor: share(grossProfit, grossLoss),
    expectancy: share(total(results), results.length),
    maxSingleWin: wins.length ? Math.max(...wins) : null,
    maxSingleLoss: losses.length ? Math.min(...losses) : null,
    closePnlTotal: total(results),
    grossProfit,
    grossLoss,
    avgHoldTime: share(sum(heldMs) / MINUTE_MS, heldMs.length),
    costAvailable: true,
    costErosion: share(total(fills.map(fill => fill.fee)), grossProfit),
    turnoverAvailable: true,
    turnover,
    dailyTurnoverRatio: share(turnover, sum(days.map(day => day.equity))),
    symbolAttribution: symbolAttribution(fills),
  }
}

export function execQuality(orders: Order[]) {
  const countOf = (outcome: Order['outcome']) => orders.filter(order => order.outcome === outcome).length
  // An order with another outcome still counts in orderCount, so the three rates need not add up
  // to 1.
  const [rejectCount, cancelCount, filledCount] = [countOf('rejected'), countOf('cancelled'), countOf('filled')]
  return {
    orderCount: orders.length,
    rejectCount,
    rejectRate: share(rejectCount, orders.length),
    rejectByReason: rejectCount ? { [REJECT_REASON]: rejectCount } : {},
    cancelCount,
    cancelRate: share(cancelCount, orders.length),
    filledCount,
    fillRate: share(filledCount, orders.length),
  }
}
