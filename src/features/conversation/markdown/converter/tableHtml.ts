import type { ColorTheme } from '@/components/colors/themeTokens'
import { columnWidths, widthInPx } from './columnWidths'
import { renderInlineMarkdown } from './inline'
import { Styles, isWideTable } from './styles'
import type { ColumnAlignment, TableText } from './tables'

export function renderCells(rows: string[][], theme: ColorTheme): string[][] {
  return rows.map(cells => cells.map(cell => renderInlineMarkdown(cell, theme)))
}

/** The class of a table's element or its cells. */
const classFor = (name: string, columns: number) => (isWideTable(columns) ? `${name} md-wide` : name)

/** Each cell adds its alignment, because the mini-program drops the attribute "align". */
function cellStyle(name: 'th' | 'td', columns: number): string {
  return isWideTable(columns) ? `${Styles[name]}border-width:0 1px 1px 0;` : Styles[name]
}

export function headHtml(cells: string[], alignments: ColumnAlignment[], widths: readonly number[]): string {
  const name = classFor('md-table-head', cells.length)
  const style = cellStyle('th', cells.length)
  const headCells = cells.map((html, column) => {
    const [align, width] = [alignments[column], widthInPx(widths[column])]
    return `<th class="${name}" align="${align}" width="${width}" style="${style}text-align:${align};">${html}</th>`
  })
  return `<tr>${headCells.join('')}</tr>`
}

export function rowsHtml(rows: string[][], alignments: ColumnAlignment[]): string {
  const name = classFor('md-table-cell', alignments.length)
  const style = cellStyle('td', alignments.length)
  let written = ''
  for (const cells of rows) {
    written += '<tr>'
    cells.forEach((html, column) => {
      const align = alignments[column]
      written += `<td class="${name}" align="${align}" style="${style}text-align:${align};">${html}</td>`
    })
    written += '</tr>'
  }
  return written
}

export function renderTable({ alignments, header, rows }: TableText, theme: ColorTheme): string {
  const [headCells] = renderCells([header], theme)
  const body = renderCells(rows, theme)
  const head = headHtml(headCells, alignments, columnWidths(headCells, body, []))
  const sections = `<thead>${head}</thead><tbody>${rowsHtml(body, alignments)}</tbody>`
  const style = isWideTable(header.length) ? Styles.wideTable : Styles.table
  const name = classFor('md-table', header.length)
  return `<div class="md-table-wrap"><table class="${name}" style="${style}">${sections}</table></div>`
}
