/*
 * Answers one page of a worksheet from rows already read into memory. The request is checked
 * before a row is touched: each filter becomes a test and the sort becomes a comparison. Rows must
 * then pass all tests, are put in order and are cut by offset and limit.
 */
import { fieldsOf, integerField, invalid, textField, type Fields } from '../../core/body'
import type { Cell } from './readers'

const FILTER_LIMIT = 16

const Operators: Record<string, (cell: string, value: string) => boolean> = {
  contains: (cell, value) => cell.includes(value),
  equals: (cell, value) => cell === value,
  startsWith: (cell, value) => cell.startsWith(value),
  blank: cell => cell.trim() === '',
  notBlank: cell => cell.trim() !== '',
}

/**
 * Index 27 gives 27 / 26, rounded down, less 1 = 0, so A, then 65 + 1, so B: AB.
 */
function columnLetters(index: number): string {
  return (index < 26 ? '' : columnLetters(Math.floor(index / 26) - 1)) + String.fromCharCode(65 + (index % 26))
}

function filterOf(filter: unknown): (cells: Cell[]) => boolean {
  const fields = fieldsOf(filter, 'filter')
  // The pattern is built from the table's own keys, so the lookup finds a test for whatever gets
  // through.
  const holds = Operators[textField(fields, 'operator', new RegExp(`^(${Object.keys(Operators).join('|')})$`))]
  const [column, value] = [integerField(fields, 'column'), textField(fields, 'value')]
  // A row too short for the column counts as blank there.
  return cells => holds(String(cells[column] ?? ''), value)
}

function orderOf(sort: unknown): (a: Cell[], b: Cell[]) => number {
  if (sort === undefined) return () => 0
  const fields = fieldsOf(sort, 'sort')
  const column = integerField(fields, 'column')
  const sign = textField(fields, 'direction', /^(asc|desc)$/) === 'asc' ? 1 : -1
  // Two numbers compare by value; a number and a text compare as text.
  return ({ [column]: a = '' }, { [column]: b = '' }) =>
    sign * (typeof a === 'number' && typeof b === 'number' ? a - b : String(a).localeCompare(String(b), 'zh'))
}

/** Filters and orders the whole sheet, then cuts the page. */
export function sheetPage(all: Cell[][], request: Fields) {
  const { header_row, filters, sort } = request
  if (!Array.isArray(filters) || filters.length > FILTER_LIMIT) throw invalid('filters')
  const [offset, limit] = [integerField(request, 'offset'), integerField(request, 'limit')]
  const [tests, order] = [filters.map(filterOf), orderOf(sort)]

  const width = all.reduce((widest, cells) => Math.max(widest, cells.length), 0)
  const columns = Array.from({ length: width }, (_, index) =>
    String((header_row && all[0][index]) || columnLetters(index)),
  )
  // Numbers are given before the header is dropped and the rows move, so the first data row under
  // a header is 2.
  const matching = all
    .map((cells, index) => ({ cells, number: index + 1 }))
    .slice(header_row ? 1 : 0)
    .filter(({ cells }) => tests.every(test => test(cells)))
    .sort((a, b) => order(a.cells, b.cells))
  const page = matching.slice(offset, offset + limit)
  const rows = page.map(row => row.cells)
  return { offset, limit, columns, rows, row_numbers: page.map(row => row.number), total_rows: matching.length }
}
