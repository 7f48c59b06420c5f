import {
  endOfFence,
  endOfRun,
  fenceOpenedBy,
  isBlank,
  isListLine,
  isThematicBreak,
  normalizeLineEnds,
  readHeadingLine,
  underlinedLevel,
} from '../converter/lines'
import { isTableHead, readTableHead, readTableRows } from '../converter/tables'
import { hasObjects, mayHaveObjects, splitInlineParts } from './inlineParts'
import { parseListRows } from './listRows'
import { rowPieces } from './pieces'
import { codeBlock, htmlTable } from './plainBlocks'
import { QuoteMark, isIndentedText } from './rawLines'
import type { MessageBlock, ParseContext } from './types'

interface Stretch {
  /** The index of the first line after it. */
  end: number
  /** Makes its block, should it hold objects. */
  structure?: (lines: string[]) => MessageBlock
  /** Makes its block, should it hold none. Without it, or when it makes nothing, the stretch stays markdown. */
  plain?: (lines: string[]) => MessageBlock | undefined
}

function endsParagraph(line: string, next?: string): boolean {
  return (
    isBlank(line) ||
    isThematicBreak(line) ||
    isListLine(line) ||
    QuoteMark.test(line) ||
    Boolean(fenceOpenedBy(line) || readHeadingLine(line)) ||
    isTableHead(line, next)
  )
}

function endOfList(lines: readonly string[], at: number): number {
  let end = at
  while (end < lines.length && (isListLine(lines[end]) || isIndentedText(lines[end]))) {
    end = Math.min(lines.length, endOfFence(lines, end) ?? end + 1)
  }
  return end
}

function stretchAt(lines: readonly string[], at: number, context: ParseContext): Stretch {
  const line = lines[at]
  const partsOf = (text: string) => splitInlineParts(text, context)

  const codeEnd = endOfFence(lines, at)
  if (codeEnd) {
    // As the first thing of a list item it belongs to the list.
    const isBlock = !isListLine(line)
    return { end: codeEnd, plain: own => (isBlock ? codeBlock(own, codeEnd <= lines.length) : undefined) }
  }
  if (isBlank(line) || isThematicBreak(line)) return { end: at + 1 }

  const table = readTableHead(lines, at, true)
  if (table) {
    const cellsOf = (texts: string[]) =>
      texts.map((text, column) => ({ parts: partsOf(text), align: table.alignments[column] }))
    return {
      end: table.end,
      structure: own => {
        const head = own.slice(0, 2).join('\n')
        const pieces = rowPieces(own.slice(2), table.header.length).map(rows =>
          context.memory.recall(`objects\n${head}\n${rows.join('\n')}`, () =>
            readTableRows(rows, table.header.length, true).map(cellsOf),
          ),
        )
        return { kind: 'table', headers: cellsOf(table.header), pieces }
      },
      plain: own => htmlTable(own, context),
    }
  }

  if (QuoteMark.test(line)) {
    const unquote = (own: string) => own.replace(QuoteMark, '')
    return {
      end: endOfRun(lines, at, next => QuoteMark.test(next)),
      structure: own => ({ kind: 'quote', rows: parseListRows(own.map(unquote), context) }),
    }
  }

  if (isListLine(line)) {
    return {
      end: endOfList(lines, at),
      structure: own => ({ kind: 'list', rows: parseListRows(own, context) }),
    }
  }

  const marked = readHeadingLine(line)
  const level = marked?.level ?? underlinedLevel(line, lines[at + 1])
  if (level) {
    return {
      end: at + (marked ? 1 : 2),
      structure: () => ({ kind: 'heading', level, parts: partsOf(marked?.text ?? line) }),
    }
  }

  return {
    end: endOfRun(lines, at + 1, (next, index) => !endsParagraph(next, lines[index + 1])),
    structure: own => ({ kind: 'paragraph', parts: partsOf(own.join('\n')) }),
  }
}

export function parseMessageBlocks(
  text: string,
  context: ParseContext,
  mayHoldObjects = mayHaveObjects(text),
): MessageBlock[] {
  const blocks: MessageBlock[] = []
  const lines = normalizeLineEnds(text).split('\n')
  let plainFrom = 0

  function addMarkdown(to: number) {
    const content = lines
      .slice(endOfRun(lines, plainFrom, isBlank), to)
      .join('\n')
      .trimEnd()
    if (content) blocks.push({ kind: 'markdown', content })
  }

  for (let at = 0; at < lines.length;) {
    const { end, structure, plain } = stretchAt(lines, at, context)
    const own = lines.slice(at, end)
    const isStructured = structure && mayHoldObjects && hasObjects(own.join('\n'))
    const block = isStructured ? structure(own) : plain?.(own)
    if (block) {
      addMarkdown(at)
      blocks.push(block)
      plainFrom = end
    }
    at = end
  }
  addMarkdown(lines.length)
  return blocks
}
