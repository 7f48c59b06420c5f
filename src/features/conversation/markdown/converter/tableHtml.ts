import { clamp } from '@/utils/values'
import { renderInlineMarkdown } from './inline'
import type { TableText } from './tables'

/** Widths are counted in Latin characters; a Chinese one takes nearly two. */
const CHARACTER_PX = 9
const WIDE_CHARACTER = 1.7
const MIN_WIDTH = 6
/** A column of names has room for five Chinese characters, however short its first one is. */
const MIN_NAME_WIDTH = 8
const MAX_WIDTH = 26
const MAX_HEADER_WIDTH = 11
/** For later rows with a sign or a digit more. */
const SPARE_WIDTH = 2

const WideCharacter = /[\u2e80-\uffff]/

function widthOf(html: string): number {
  const text = html.replace(/<[^>]*>/g, '').slice(0, MAX_WIDTH)
  return [...text].reduce((width, character) => width + (WideCharacter.test(character) ? WIDE_CHARACTER : 1), 0)
}

/** Only the header and the first row have a say, so that rows which arrive later move and re-wrap nothing. */
function columnWidthPx(headerHtml: string, firstRowHtml = ''): number {
  const wanted = Math.max(Math.min(widthOf(headerHtml), MAX_HEADER_WIDTH), widthOf(firstRowHtml) + SPARE_WIDTH)
  const least = WideCharacter.test(firstRowHtml) ? MIN_NAME_WIDTH : MIN_WIDTH
  return Math.round(clamp(wanted, least, MAX_WIDTH) * CHARACTER_PX)
}

export function renderTable({ alignments, header, rows }: TableText): string {
  const body = rows.map(cells => cells.map(renderInlineMarkdown))
  const headCells = header.map(renderInlineMarkdown).map((html, column) => {
    const width = columnWidthPx(html, body[0]?.[column])
    return `<th class="md-table-head" align="${alignments[column]}" width="${width}">${html}</th>`
  })
  const bodyRows = body.map(cells => {
    const row = cells.map((html, column) => `<td class="md-table-cell" align="${alignments[column]}">${html}</td>`)
    return `<tr>${row.join('')}</tr>`
  })
  const sections = `<thead><tr>${headCells.join('')}</tr></thead><tbody>${bodyRows.join('')}</tbody>`
  return `<div class="md-table-wrap"><table class="md-table">${sections}</table></div>`
}
