import { columnWidths, widthInPx } from './columnWidths'
import { renderInlineMarkdown } from './inline'
import { isWideTable } from './styles'
import type { ColumnAlignment, TableText } from './tables'

export function renderCells(rows: string[][]): string[][] {
  return rows.map(cells => cells.map(renderInlineMarkdown))
}

/** The class of a table's element or its cells. */
const classFor = (name: string, columns: number) => (isWideTable(columns) ? `${name} md-wide` : name)

export function headHtml(cells: string[], alignments: ColumnAlignment[], widths: readonly number[]): string {
  const name = classFor('md-table-head', cells.length)
  const headCells = cells.map((html, column) => {
    return `<th class="${name}" align="${alignments[column]}" width="${widthInPx(widths[column])}">${html}</th>`
  })
  return `<tr>${headCells.join('')}</tr>`
}

export function rowsHtml(rows: string[][], alignments: ColumnAlignment[]): string {
  const name = classFor('md-table-cell', alignments.length)
  const written = rows.map(cells => {
    const row = cells.map((html, column) => `<td class="${name}" align="${alignments[column]}">${html}</td>`)
    return `<tr>${row.join('')}</tr>`
  })
  return written.join('')
}

export function renderTable({ alignments, header, rows }: TableText): string {
  const [headCells] = renderCells([header])
  const body = renderCells(rows)
  const head = headHtml(headCells, alignments, columnWidths(headCells, body, []))
  const sections = `<thead>${head}</thead><tbody>${rowsHtml(body, alignments)}</tbody>`
  return `<div class="md-table-wrap"><table class="${classFor('md-table', header.length)}">${sections}</table></div>`
}
