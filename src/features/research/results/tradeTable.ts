/*
 * Reshapes trades whose fields go by varying names into rows with one fixed set of keys, taking
 * for each column the first field present from a list of names. The market affects only the
 * wording of the direction.
 */
import type { UnknownRecord } from '@/utils/values'
import { firstPresent, isFilled } from './format/looseValues'
import { formatResearchTime } from './format/researchTime'
import { tradeSideLabel } from './format/tradeSide'

const TimeFields = ['display_ts', 'ts', 'timestamp', 'datetime', 'trade_date', 'time', 'date']

/** The columns of a backtest's trades, in their order. */
export function tradeRows(trades: UnknownRecord[], market: unknown): UnknownRecord[] {
  // One filled order_id gives the column to all rows, which keeps their keys alike. Otherwise
  // false is spread, which adds nothing.
  const hasOrderIds = trades.some(trade => isFilled(trade.order_id))
  return trades.map(trade => ({
    display_ts: formatResearchTime(firstPresent(trade, TimeFields)),
    symbol: firstPresent(trade, ['symbol', 'code', 'instrument', 'symbol_code']),
    ...(hasOrderIds && { order_id: trade.order_id }),
    direction: tradeSideLabel(trade, market).label,
    price: firstPresent(trade, ['price', 'fill_price']),
    quantity: firstPresent(trade, ['quantity', 'qty', 'volume']),
    fee: firstPresent(trade, ['commission', 'fee']),
    note: firstPresent(trade, ['remark', 'comment', 'note', 'reason']),
  }))
}
