import { NO_VALUE } from '@/utils/text'
import { DECIMAL_NUMERAL } from '@/utils/values'
import { valueText } from '../../results/format/looseValues'

/** Without it a spreadsheet reads the Chinese in the system's own encoding. */
const BYTE_ORDER_MARK = '\ufeff'
const FORMULA_START = /^[=+\-@＝＋－＠]/

export interface CsvColumn<Row> {
  head: string
  cell(row: Row): string
}

const isSkippedBySpreadsheets = (character: string) => character < ' ' || character === '\x7f' || /\s/.test(character)

/** Remarks and names come from the strategy's author: a spreadsheet must not run one as a formula. */
export function textCell(value: unknown): string {
  const text = valueText(value) || NO_VALUE
  const firstSeen = Array.from(text).find(character => !isSkippedBySpreadsheets(character)) ?? ''
  return FORMULA_START.test(firstSeen) ? `'${text}` : text
}

/** A negative number stays a number. */
export function numberCell(value: unknown): string {
  const numeral = valueText(value).trim()
  return DECIMAL_NUMERAL.test(numeral) ? numeral : textCell(value)
}

export function csvText<Row>(columns: CsvColumn<Row>[], rows: Row[]): string {
  const head = columns.map(column => column.head).join(',')
  const lines = rows.map(row => columns.map(column => `"${column.cell(row).replace(/"/g, '""')}"`).join(','))
  return `${BYTE_ORDER_MARK}${[head, ...lines].join('\r\n')}\r\n`
}
