import { endOfRun, isListLine } from './lines'

export type ColumnAlignment = 'left' | 'center' | 'right'

export interface TableHead {
  alignments: ColumnAlignment[]
  header: string[]
  /** The index of the first line after the table. */
  end: number
}

export interface TableText extends TableHead {
  rows: string[][]
}

/** Thousands of columns over thousands of empty rows would turn a short text into millions of cells. */
const MAX_FILLED_IN_CELLS = 1000

const DelimiterMarks = /^[\s|:-]+$/
const DelimiterCell = /^:?-+:?$/
/** A line of text without a "|" is hardly a head, whatever stands below it. */
const LongDelimiterCell = /^:?-{3,}:?$/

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

/** Whether `next` makes the head of a table of `line`. One dash for each column is enough, but "- | -" is a list item. */
export function isTableHead(line: string, next = ''): boolean {
  if (!DelimiterMarks.test(next) || !next.includes('|') || isListLine(next)) return false
  const delimiter = line.includes('|') ? DelimiterCell : LongDelimiterCell
  return splitTableCells(next).every(cell => delimiter.test(cell))
}

function alignmentOf(delimiter: string): ColumnAlignment {
  if (!delimiter.endsWith(':')) return 'left'
  return delimiter.startsWith(':') ? 'center' : 'right'
}

/** The head of the table that begins at the line `at`, if one does. */
export function readTableHead(lines: readonly string[], at: number, keepsCode = false): TableHead | undefined {
  if (!isTableHead(lines[at], lines[at + 1])) return undefined
  const header = splitTableCells(lines[at], keepsCode)
  const alignments = splitTableCells(lines[at + 1]).map(alignmentOf)
  if (header.length !== alignments.length) return undefined
  return { alignments, header, end: endOfRun(lines, at + 2, line => line.includes('|')) }
}

export function readTableRows(lines: readonly string[], columns: number, keepsCode = false): string[][] {
  let filledIn = 0
  return lines.map(line => {
    const cells = splitTableCells(line, keepsCode).slice(0, columns)
    while (cells.length < columns && filledIn++ < MAX_FILLED_IN_CELLS) cells.push('')
    return cells
  })
}

export function readTable(lines: readonly string[], at: number): TableText | undefined {
  const head = readTableHead(lines, at)
  return head && { ...head, rows: readTableRows(lines.slice(at + 2, head.end), head.header.length) }
}
