import { columnWidths, widthInPx } from './columnWidths'
import { renderInlineMarkdown } from './inline'
import type { ColumnAlignment, TableText } from './tables'

export function renderCells(rows: string[][]): string[][] {
  return rows.map(cells => cells.map(renderInlineMarkdown))
}

export function headHtml(cells: string[], alignments: ColumnAlignment[], widths: readonly number[]): string {
  const headCells = cells.map((html, column) => {
    return `<th class="md-table-head" align="${alignments[column]}" width="${widthInPx(widths[column])}">${html}</th>`
  })
  return `<tr>${headCells.join('')}</tr>`
}

export function rowsHtml(rows: string[][], alignments: ColumnAlignment[]): string {
  const written = rows.map(cells => {
    const row = cells.map((html, column) => `<td class="md-table-cell" align="${alignments[column]}">${html}</td>`)
    return `<tr>${row.join('')}</tr>`
  })
  return written.join('')
}

export function renderTable({ alignments, header, rows }: TableText): string {
  const [headCells] = renderCells([header])
  const body = renderCells(rows)
  const head = headHtml(headCells, alignments, columnWidths(headCells, body, []))
  const sections = `<thead>${head}</thead><tbody>${rowsHtml(body, alignments)}</tbody>`
  return `<div class="md-table-wrap"><table class="md-table">${sections}</table></div>`
}
