/** The code blocks and the tables without objects. */
import { escapeHtml } from '@/utils/escapeHtml'
import { columnWidths, widthInPx } from '../converter/columnWidths'
import { indentOf } from '../converter/lines'
import { headHtml, renderCells, rowsHtml } from '../converter/tableHtml'
import { readTableHead, readTableRows } from '../converter/tables'
import { codePieces, rowPieces } from './pieces'
import type { CodeBlock, HtmlTableBlock, ParseContext } from './types'

/** `lines` begin with the fence, and end with another one if the block is closed. */
export function codeBlock(lines: readonly string[], isClosed: boolean): CodeBlock {
  const indent = indentOf(lines[0])
  const code = lines.slice(1, isClosed ? -1 : undefined).map(line => line.slice(Math.min(indent, indentOf(line))))
  const pieces = codePieces(code).map(piece => piece.join('\n'))
  // The line feeds between the pieces, for whoever copies across them.
  return { kind: 'code', pieces: pieces.map((text, index) => (index < pieces.length - 1 ? `${text}\n` : text)) }
}

const Roles: Record<string, string> = { tr: 'row', th: 'columnheader', td: 'cell' }

/** The pieces are several tables. Roles let a screen reader read them as one. */
function withRoles(html: string): string {
  return html.replace(/<(tr|th|td)(?=[ >])/g, (tag, name: string) => `${tag} role="${Roles[name]}"`)
}

/** Nothing when the lines are no table after all: a "|" between backquotes divides cells that hold no objects. */
export function htmlTable(lines: readonly string[], { theme, memory }: ParseContext): HtmlTableBlock | undefined {
  const head = readTableHead(lines.slice(0, 2).map(escapeHtml), 0)
  if (!head) return undefined

  const { alignments, header } = head
  const [titles] = renderCells([header], theme)
  const context = lines.slice(0, 2).join('\n')
  let widths: number[] = []
  const pieces = rowPieces(lines.slice(2), header.length).map(rows => {
    const piece = memory.recall(`table\n${context}\n${widths.join()}\n${rows.join('\n')}`, () => {
      const cells = renderCells(readTableRows(rows.map(escapeHtml), header.length), theme)
      return {
        html: withRoles(rowsHtml(cells, alignments)),
        widths: columnWidths(titles, cells, widths),
      }
    })
    widths = piece.widths
    return piece.html
  })
  if (pieces.length === 0) widths = columnWidths(titles, [], [])
  return {
    kind: 'htmlTable',
    head: `<thead>${withRoles(headHtml(titles, alignments, widths))}</thead>`,
    widths: widths.map(widthInPx),
    pieces,
  }
}
