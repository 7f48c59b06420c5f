/** The paged results of a backtest as table rows. Every row has all its members, so that all have the same columns. */
import { objectOrEmpty, ownValue, plainFieldsOf, type UnknownRecord } from '@/utils/values'
import { tableRows } from './factor/factorTables'
import { normalizeLogEntry } from './logLines'
import { firstPresent, valueText } from './format/looseValues'
import { tradeRows } from './tradeTable'

const PositionLabels: Record<string, string> = { long: '多头', short: '空头', mixed: '多空' }

/**
 * The first member that is a list wins, even an empty one. An account summary comes as a single
 * object instead and is turned into rows; anything else gives no rows.
 */
export function resultPageRows(value: unknown): unknown[] {
  const page = objectOrEmpty(value)
  const rows = [page.items, page.rows, page.data].find(Array.isArray)
  return rows ?? (page.field === 'account_summary' ? tableRows(page.value ?? page.account_summary) : [])
}

/**
 * A numeric total decides alone, and `has_more` counts only without one. `offset` is the number of
 * rows before this page.
 */
export function resultPageHasMore(value: unknown, offset: number): boolean {
  const page = objectOrEmpty(value)
  return typeof page.total === 'number' ? offset + resultPageRows(page).length < page.total : page.has_more === true
}

function symbolRow(row: UnknownRecord, market: unknown): UnknownRecord {
  const direction = firstPresent(row, ['direction', 'side'])
  // Members that were not found stay in the row as undefined, which keeps the columns equal. Only
  // futures get a direction, and one without a label is shown as sent.
  return {
    symbol: firstPresent(row, ['symbol', 'instrument', 'code', 'symbol_code']),
    name: firstPresent(row, ['name', 'symbol_name', 'instrument_name']),
    ...(market === 'future' && { direction: ownValue(PositionLabels, valueText(direction)) ?? direction }),
    trade_count: firstPresent(row, ['trade_count', 'total_trades', 'tradeCount']),
    profit: firstPresent(row, ['net_pnl', 'final_pnl', 'total_pnl', 'pnl']),
  }
}

export function resultRows(field: string, rows: readonly unknown[], market: unknown = 'stock'): UnknownRecord[] {
  // Logs go first because an entry may be a plain string, which has to reach the parser before the
  // rows are turned into records.
  if (field === 'logs') return rows.map(normalizeLogEntry)
  const records = rows.map(objectOrEmpty)
  if (field === 'trades') return tradeRows(records.map(plainFieldsOf), market)
  return field === 'symbol_performance' ? records.map(row => symbolRow(plainFieldsOf(row), market)) : records
}
