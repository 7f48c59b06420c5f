import { endOfRun } from './lines'

export type ColumnAlignment = 'left' | 'center' | 'right'

export interface TableText {
  alignments: ColumnAlignment[]
  header: string[]
  rows: string[][]
  /** The index of the first line after the table. */
  end: number
}

/** Thousands of columns over thousands of empty rows would turn a short text into millions of cells. */
const MAX_FILLED_IN_CELLS = 1000

const DelimiterMarks = /^[\s|:-]+$/
const DelimiterCell = /^:?-{3,}:?$/

/** With `keepsCode`, a "|" inside a code span does not end the cell. */
function splitTableCells(line: string, keepsCode = false): string[] {
  let row = line.trim()
  if (row.startsWith('|')) row = row.slice(1)
  if (row.endsWith('|') && !row.endsWith('\\|')) row = row.slice(0, -1)
  if (!row.includes('\\') && !(keepsCode && row.includes('`'))) return row.split('|').map(cell => cell.trim())

  const cells = ['']
  let openCode = ''
  for (const [piece] of row.matchAll(/\\[\s\S]?|`+|\||[^\\`|]+/g)) {
    if (keepsCode && piece[0] === '`') openCode = openCode === piece ? '' : openCode || piece
    if (piece === '|' && !openCode) cells.push('')
    else cells[cells.length - 1] += piece === '\\|' ? '|' : piece
  }
  return cells.map(cell => cell.trim())
}

export function isDelimiterRow(line = ''): boolean {
  return (
    DelimiterMarks.test(line) && line.includes('|') && splitTableCells(line).every(cell => DelimiterCell.test(cell))
  )
}

function alignmentOf(delimiter: string): ColumnAlignment {
  if (!delimiter.endsWith(':')) return 'left'
  return delimiter.startsWith(':') ? 'center' : 'right'
}

/** The table whose header is the line `at`, if there is one. */
export function readTable(lines: readonly string[], at: number, keepsCode = false): TableText | undefined {
  if (!isDelimiterRow(lines[at + 1])) return undefined
  const header = splitTableCells(lines[at], keepsCode)
  const alignments = splitTableCells(lines[at + 1]).map(alignmentOf)
  if (header.length !== alignments.length) return undefined

  const end = endOfRun(lines, at + 2, line => line.includes('|'))
  let filledIn = 0
  const rows = lines.slice(at + 2, end).map(line => {
    const cells = splitTableCells(line, keepsCode).slice(0, header.length)
    while (cells.length < header.length && filledIn++ < MAX_FILLED_IN_CELLS) cells.push('')
    return cells
  })
  return { alignments, header, rows, end }
}
