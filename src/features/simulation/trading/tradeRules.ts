/** How positions, orders and trades are read, whose codes and field names differ between the two markets. */
import { trimmedText, valueText } from '@/features/research/results/format/looseValues'
import { ownValue, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import type { SimulationMarket } from '../api/records'
import { OrderStatusLabels, StockOrderRejectReasons } from '../format/orderStates'
import { NO_TEXT } from '../table/columns'

const SELL_SIDES: unknown[] = [1, '1', '卖', '卖出', 'sell']
/** Cancelled, partly cancelled and rejected. */
const UNFILLED_STOCK_STATES: unknown[] = [7, 8, 9]

const StatusTones: Record<SimulationMarket, Record<string, string>> = {
  future: { '-1': 'rose', 2: 'emerald', 3: 'muted', 4: 'sky', 6: 'sky', 7: 'sky' },
  stock: { 9: 'rose', 2: 'emerald', 7: 'muted', 8: 'muted', 4: 'sky' },
}

/** A record without a side is a buy. */
export function isBuy(row: UnknownRecord, market: SimulationMarket): boolean {
  // The direction of a futures trade tells opening from closing, not the side.
  return !SELL_SIDES.includes(market === 'future' ? row.side : (row.side ?? row.direction))
}

export function isOpenEffect(effect: unknown): boolean {
  return (effect ?? 0) === 0
}

export function isLongPosition(row: UnknownRecord): boolean {
  const direction = toNumberOrNull(row.direction)
  return direction === null ? (toNumberOrNull(row.position) ?? 0) >= 0 : direction === 0
}

/** Prefers the pair that runs on across days to the one that each settlement resets. The two are never mixed. */
export function positionCostAndPnl(row: UnknownRecord): { cost: number | null; pnl: number | null } {
  const [cost, pnl] = [row.openCost, row.accumulateProfit].map(toNumberOrNull)
  if (cost !== null && pnl !== null) return { cost, pnl }
  return { cost: toNumberOrNull(row.positionCost), pnl: toNumberOrNull(row.holdingPnl) }
}

export function orderStatusLabel(status: unknown, market: SimulationMarket): string {
  const code = toNumberOrNull(status)
  return code === null ? NO_TEXT : (OrderStatusLabels[market].get(code) ?? String(code))
}

export function orderStatusTone(status: unknown, market: SimulationMarket): string {
  return ownValue(StatusTones[market], String(toNumberOrNull(status))) ?? 'amber'
}

export function stockOrderMessage(row: UnknownRecord): string {
  const explanations = UNFILLED_STOCK_STATES.includes(toNumberOrNull(row.status))
    ? [row.errMsg, ownValue(StockOrderRejectReasons, valueText(row.errCode)), row.message]
    : [row.message, row.statusText]
  return [row.statusReason, ...explanations].map(trimmedText).find(Boolean) ?? orderStatusLabel(row.status, 'stock')
}

export function tradeTimeText(row: UnknownRecord, market: SimulationMarket): string {
  if (market === 'stock') return valueText(row.gmtCreateTime || row.gmtCreate) || NO_TEXT
  const time = valueText(row.gmtCreateTime).trim()
  const date = valueText(row.tradeDate || row.gmtCreate).trim()
  return /[-/]/.test(time) ? time : `${date} ${time}`.trim() || NO_TEXT
}
