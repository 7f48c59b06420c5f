/** What a column is, and how it turns a record into a cell. */
import { isFilled } from '@/features/research/results/format/looseValues'
import { NO_VALUE } from '@/utils/text'
import { isFiniteNumber, type UnknownRecord } from '@/utils/values'
import { formatFixedNumber, formatPercent, formatTrimmedNumber, signTone } from '../format/numbers'

/** Stands for a missing text, code or label. A missing figure is "—". */
export const NO_TEXT = '-'

type CellRule<Result> = (value: unknown, row: UnknownRecord) => Result
type CellTone = 'danger' | 'sign'

export interface SimulationColumn {
  key: string
  label: string
  /** A function is asked about missing values too. */
  format?: CellRule<string> | keyof typeof NamedFormats
  /** Not drawn in a trading table. */
  tone?: CellTone | CellRule<CellTone | undefined>
  /** With a tone the text stands in a badge. */
  badge?: CellRule<string | undefined>
  help?: string
  /** The text is cut to one line and opens in a dialog. */
  details?: boolean
  detailWidth?: number
  width?: number
  /** In place of the cell's text, on hover and in the dialog. */
  tooltip?: CellRule<string | undefined>

  // These three act for the whole table, whichever column names them.
  tableKind?: 'trading'
  viewportHeight?: number
  scrollFrame?: boolean
}

interface TableCell {
  text: string
  hoverText: string
  tone?: 'positive' | 'negative'
  badge?: string
  opensDialog: boolean
}

export interface TableRow {
  key: string
  cells: TableCell[]
}

const DEFAULT_WIDTH = 105
const DEFAULT_DETAIL_WIDTH = 144

const NamedFormats = {
  money: (value: number) => formatFixedNumber(value),
  percent: (value: number) => formatPercent(value),
  drawdown: (value: number) => formatPercent(Math.abs(value)),
  int: (value: number) => formatTrimmedNumber(value, 0),
  num4: (value: number) => value.toFixed(4),
}

/** An estimate from the label alone, so that choosing between table and cards measures no text. */
export function columnWidth({ label, width, details, detailWidth = DEFAULT_DETAIL_WIDTH }: SimulationColumn): number {
  const labelWidth = [...label].reduce((sum, character) => sum + (character.charCodeAt(0) > 127 ? 12 : 7), 24)
  return Math.max(labelWidth, width ?? Math.max(DEFAULT_WIDTH, details ? detailWidth : 0))
}

function formatTableCell(row: UnknownRecord, { key, format }: SimulationColumn): string {
  const value = row[key]
  if (typeof format === 'function') return format(value, row)
  if (format) return isFiniteNumber(value) ? NamedFormats[format](value) : NO_VALUE
  return isFilled(value) && typeof value !== 'object' ? String(value) : NO_VALUE
}

/** "danger" is red, which in these markets is the colour of a gain. */
function cellTone(row: UnknownRecord, { key, tone }: SimulationColumn): TableCell['tone'] {
  const value = row[key]
  const name = typeof tone === 'function' ? tone(value, row) : tone
  if (name === 'danger') return 'positive'
  return name === 'sign' && isFiniteNumber(value) ? signTone(value) : undefined
}

export function isTradingTable(columns: readonly SimulationColumn[]): boolean {
  return columns.some(column => column.tableKind === 'trading')
}

export function tableRows(records: readonly object[], columns: readonly SimulationColumn[]): TableRow[] {
  const hasTones = !isTradingTable(columns)

  function cellOf(row: UnknownRecord, column: SimulationColumn): TableCell {
    const text = formatTableCell(row, column)
    const hoverText = column.tooltip?.(row[column.key], row) || text
    return {
      text,
      hoverText,
      tone: hasTones ? cellTone(row, column) : undefined,
      badge: column.badge?.(row[column.key], row),
      opensDialog: column.details === true && !['', NO_VALUE, NO_TEXT].includes(hoverText),
    }
  }

  return (records as UnknownRecord[]).map((row, index) => ({
    key: `${row.id ?? row.tradeId ?? row.tradeNo ?? row.orderId ?? ''}:${index}`,
    cells: columns.map(column => cellOf(row, column)),
  }))
}
