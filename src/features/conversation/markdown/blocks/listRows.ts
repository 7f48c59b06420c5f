import { MAX_NESTING, endOfFence, readHeadingLine, readListLine } from '../converter/lines'
import { markdownToHtml } from '../converter/markdownToHtml'
import { splitInlineParts } from './inlineParts'
import { QuoteMark } from './rawLines'
import type { ListRow, TextLook } from './types'

const SPACES_PER_LEVEL = 2

/** Rows are flat: a quote inside a quote or a list shows as one more level of indent. */
function parseListRow(line: string, context: TextLook, depth = 0): ListRow {
  if (depth < MAX_NESTING && QuoteMark.test(line)) return parseListRow(line.replace(QuoteMark, ''), context, depth + 1)

  const item = readListLine(line)
  if (item) {
    return {
      depth: depth + Math.floor(item.indent.replace(/\t/g, '  ').length / SPACES_PER_LEVEL),
      marker: item.box ?? (item.number ? `${item.number}.` : '•'),
      parts: splitInlineParts(item.text, context),
    }
  }
  const heading = readHeadingLine(line)
  return { depth, heading: heading?.level, parts: splitInlineParts(heading?.text ?? line, context) }
}

function codeRow(lines: readonly string[], { theme }: TextLook): ListRow {
  return { depth: 0, parts: [{ kind: 'html', html: markdownToHtml(lines.join('\n'), theme) }] }
}

export function parseListRows(lines: readonly string[], context: TextLook): ListRow[] {
  const rows: ListRow[] = []
  for (let at = 0; at < lines.length;) {
    const codeEnd = endOfFence(lines, at)
    rows.push(codeEnd ? codeRow(lines.slice(at, codeEnd), context) : parseListRow(lines[at], context))
    at = codeEnd ?? at + 1
  }
  return rows
}
