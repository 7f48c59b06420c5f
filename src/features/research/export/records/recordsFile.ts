/** The complete trades, returns by symbol or log of a backtest as the text of a file. */
import type { ResearchRun } from '@/services/api/records/research'
import { NO_VALUE } from '@/utils/text'
import { objectOrEmpty, ownValue, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { normalizeLogLevel } from '../../results/logLines'
import { firstPresent, isFilled, valueText } from '../../results/format/looseValues'
import { tradeSideLabel } from '../../results/format/tradeSide'
import { runFileName } from '../fileNames'
import { csvText, numberCell, textCell, type CsvColumn } from './csv'

export type RecordField = 'trades' | 'logs' | 'symbol_performance'

type Column = CsvColumn<UnknownRecord>

/**
 * Keys must be in lower case, because positionCell lowers the direction before it looks here.
 * English and Chinese spellings of one direction share a label.
 */
const PositionLabels: Record<string, string> = {
  long: '多头',
  多: '多头',
  多头: '多头',
  long_position: '多头',
  short: '空头',
  空: '空头',
  空头: '空头',
  short_position: '空头',
  mixed: '多空',
  多空: '多空',
}

/**
 * Takes alternative names for one value, since rows may carry it under different fields. textCell
 * adds the apostrophe that stops a formula.
 */
function textColumn(head: string, ...fields: string[]): Column {
  return { head, cell: row => textCell(firstPresent(row, fields)) }
}

/**
 * Unlike textColumn, it leaves a plain numeral bare: a price of -1 stays -1 and can be summed,
 * where textCell would write '-1 with a leading apostrophe.
 */
function numberColumn(head: string, ...fields: string[]): Column {
  return { head, cell: row => numberCell(firstPresent(row, fields)) }
}

/**
 * Optional columns are settled over all trades before a row is written, because head and rows must
 * have the same columns. One trade with an order_id gives the column to all of them, and the
 * others show the placeholder there.
 */
function tradeColumns(trades: UnknownRecord[], market: string): Column[] {
  const hasOrderIds = trades.some(trade => isFilled(trade.order_id))
  // Here a filled value is not enough: the raw fee must read as a number in at least one trade to
  // earn a column.
  const hasRawFees = trades.some(trade => toNumberOrNull(trade.fee_raw) !== null)
  return [
    textColumn('时间', 'display_ts', 'ts', 'timestamp', 'datetime', 'trade_date', 'time', 'date'),
    textColumn('标的', 'symbol', 'code', 'instrument', 'symbol_code'),
    ...(hasOrderIds ? [textColumn('委托编号', 'order_id')] : []),
    { head: '方向', cell: trade => textCell(tradeSideLabel(trade, market).label) },
    numberColumn('价格', 'price', 'fill_price'),
    numberColumn('数量', 'quantity', 'qty', 'volume'),
    numberColumn('手续费', 'commission', 'fee'),
    ...(hasRawFees ? [numberColumn('原始手续费', 'fee_raw')] : []),
    textColumn('备注', 'remark', 'comment', 'note', 'reason'),
  ]
}

/**
 * Trims each candidate before choosing, so a symbol of ' ' is passed over and the code 'RB' is
 * used. With no usable name, textCell writes the placeholder.
 */
function symbolCell({ symbol, instrument, code, symbol_code }: UnknownRecord): string {
  return textCell([symbol, instrument, code, symbol_code].map(value => valueText(value).trim()).find(Boolean))
}

/**
 * A direction without a label is kept as sent rather than dropped, and still goes through
 * textCell.
 */
function positionCell({ direction }: UnknownRecord): string {
  return ownValue(PositionLabels, valueText(direction).trim().toLowerCase()) ?? textCell(direction)
}

/**
 * The direction column depends on the market alone, not on whether the rows fill it, in contrast
 * to the optional columns of trades.
 */
function symbolColumns(market: string): Column[] {
  return [
    { head: '代码', cell: symbolCell },
    textColumn('名称', 'name', 'symbol_name', 'instrument_name'),
    ...(market === 'future' ? [{ head: '期货方向', cell: positionCell }] : []),
    numberColumn('交易笔数', 'trade_count'),
    numberColumn('最终收益', 'net_pnl', 'final_pnl', 'total_pnl', 'pnl'),
  ]
}

/**
 * Time and level appear in brackets only when filled: { level: 'warning', message: 'x' } becomes
 * "[WARN] x", with no empty bracket for the time.
 */
function logLine(entry: unknown): string {
  if (typeof entry === 'string') return entry
  const record = objectOrEmpty(entry)
  const time = valueText(firstPresent(record, ['ts', 'time', 'timestamp', 'datetime', 'created_at']))
  // A blank level stops at the empty string and is filtered out below, so normalizeLogLevel is not
  // asked to name a level that was never sent.
  const level = valueText(record.level).trim() && normalizeLogLevel(record.level)
  // An entry with none of these fields is written whole, so { a: 1 } gives {"a":1} and nothing of
  // the log is lost.
  const message = valueText(firstPresent(record, ['message', 'msg', 'text', 'log']) ?? entry) || NO_VALUE
  return [time && `[${time}]`, level && `[${level}]`, message].filter(Boolean).join(' ')
}

/**
 * Keeps the order of the rows and writes one record for each. An empty or absent market counts as
 * 'stock'.
 */
export function buildRecordsFile(run: ResearchRun, field: RecordField, rows: unknown[]) {
  const records = rows.map(objectOrEmpty)
  const market = run.market || 'stock'
  switch (field) {
    case 'trades':
      return { name: runFileName('交易时间线', run.id, 'csv'), text: csvText(tradeColumns(records, market), records) }
    case 'symbol_performance':
      return { name: runFileName('标的收益', run.id, 'csv'), text: csvText(symbolColumns(market), records) }
    case 'logs':
      // Uses the raw rows, not `records`: objectOrEmpty would turn a plain string entry into an
      // empty object and lose its text.
      return { name: runFileName('策略日志', run.id, 'txt'), text: rows.map(logLine).join('\n') }
    default:
      // The type leaves no value for this branch, so it is reached only by a field that got past
      // the type check.
      throw new Error('不支持的回测结果类型')
  }
}
