/** Funds, positions and the equity by the minute. */
import { tradingDays } from '../../prices/calendar'
import { ratio, round, sum } from '../../core/statistics'
import { instantOf, marketTimeText } from '../../core/time'
import { costOf, profitOf } from '../books/books'
import { MARGIN_RATE } from '../books/broker'
import { dayIndexAt, quoteAt, tradingMinutes } from '../books/quotes'
import type { Reading } from './reading'

/**
 * Sums first and rounds once; summing floats alone could leave stray decimals in the reply.
 */
const total = (amounts: number[]) => round(sum(amounts), 2)

/**
 * Values all positions at the same instant, for both funds and positions. Market value and margin
 * use the absolute size, so a short position has positive ones too; only the profit carries a
 * sign.
 */
function valuedPositions({ books, valuedAt }: Reading) {
  return [...books.positions.values()].map(position => {
    const lastPrice = quoteAt(position.instrument, valuedAt)
    const size = Math.abs(position.quantity)
    const marketValue = round(size * lastPrice * position.instrument.multiplier, 2)
    return {
      ...position,
      size,
      lastPrice,
      marketValue,
      margin: round(marketValue * MARGIN_RATE, 2),
      cost: round(costOf(position), 2),
      profit: profitOf(position, lastPrice),
      today: books.isToday(position) ? size : 0,
    }
  })
}

export function funds(reading: Reading) {
  const { account, books, isFutures, valuedAt } = reading
  // An account without a version has no market to report by, so its funds are empty.
  if (!account.version) return {}
  const held = valuedPositions(reading)
  const totalValue = books.equityAt(valuedAt)
  const marketValue = total(held.map(one => one.marketValue))
  const profit = total(held.map(one => one.profit))
  const fees = total(books.fills.map(fill => fill.fee))

  if (!isFutures) {
    return {
      totalValue,
      deposit: books.principal,
      availableFunds: round(totalValue - marketValue, 2),
      frozenCapital: 0,
      marketValue,
      positionRatio: round(ratio(marketValue, totalValue)),
      totalCommission: fees,
      floatPnl: profit,
    }
  }
  const margin = total(held.map(one => one.margin))
  // Long positions only; the short side is what remains of the total.
  const buyMarketValue = total(held.filter(one => one.quantity > 0).map(one => one.marketValue))
  // Until a first settlement exists, the principal stands in. From 1,000,000 to 1,012,000 the
  // day's profit is 12,000 and its return 0.012.
  const yesTotalCapital = books.lastSettlement?.equity ?? books.principal
  return {
    totalValue,
    deposit: books.principal,
    availableFunds: round(totalValue - margin, 2),
    margin,
    marginRatio: round(ratio(margin, totalValue)),
    contractLeverage: round(ratio(marketValue, totalValue), 4),
    buyMarketValue,
    sellMarketValue: round(marketValue - buyMarketValue, 2),
    cumulativeCost: fees,
    dailyPnl: round(totalValue - yesTotalCapital, 2),
    todayReturnRate: round(totalValue / yesTotalCapital - 1),
    yesTotalCapital,
    holdingPnlOpen: profit,
  }
}

/**
 * Of 500 shares with 200 bought today, 300 are sellable, in line with the broker, which does not
 * sell a stock on the day it was bought. Futures have no such limit, so their whole size is
 * available.
 */
export function positions(reading: Reading) {
  const items = valuedPositions(reading).map(one => {
    const { code, size, today, price, lastPrice, marketValue, cost, profit } = one
    const shared = { tdPosition: today, lastPrice, marketValue }
    return reading.isFutures
      ? {
          ...shared,
          contractCode: code,
          direction: one.quantity > 0 ? 0 : 1,
          position: size,
          availPosition: size,
          ydPosition: size - today,
          price,
          openCost: cost,
          accumulateProfit: profit,
          margin: one.margin,
        }
      : {
          ...shared,
          symbol: code,
          securityName: one.instrument.name,
          volume: size,
          sellable: size - today,
          availVolume: size - today,
          frozenPosition: 0,
          costPrice: price,
          holdCost: cost,
          floatPnl: profit,
          floatPnlRate: round(profit / cost),
        }
  })
  return { items }
}

/** The last two trading days on which the account ran. */
export function minuteCurve({ account, books, valuedAt }: Reading) {
  // The last traded instrument decides which hours are drawn; without a trade the curve is empty.
  const traded = books.fills.at(-1)?.instrument
  if (!traded) return { items: [] }
  // Starts at 09:00 on the trading day before the current one, so the previous close is on the
  // curve.
  const since = instantOf(tradingDays()[dayIndexAt(valuedAt) - 1], '09:00')
  const items = tradingMinutes(traded, since, valuedAt)
    .filter(at => account.shifts.some(({ from, to }) => from <= at && at <= to))
    .map(at => {
      const [date, clock] = marketTimeText(at).split(' ')
      // The clock becomes a number without its leading zero: 09:05 gives 905.
      return { date, minute: Number(clock.slice(0, 5).replace(':', '')), totalValue: books.equityAt(at) }
    })
  return { items }
}
