/** The block grammar. It reads escaped text, in which the mark of a quote is "&gt;". */
import type { ColorTheme } from '@/components/colors/themeTokens'
import { renderInlineMarkdown } from './inline'
import {
  MAX_NESTING,
  closesFence,
  endOfFence,
  endOfRun,
  fenceOpenedBy,
  indentOf,
  isBlank,
  isListLine,
  isThematicBreak,
  readHeadingLine,
  readListLine,
  underlinedLevel,
  type ListLine,
} from './lines'
import { CodeStyles, Styles } from './styles'
import { renderTable } from './tableHtml'
import { isTableHead, readTable } from './tables'

interface Block {
  html: string
  /** The index of the first line after it. */
  end: number
}

type BlockRule = (lines: readonly string[], at: number, theme: ColorTheme, depth: number) => Block | undefined

/** At any indent: after an empty line the code of a list item stands on its own. */
const FenceOpener = /^\s*(`{3,}|~{3,})/
const QuoteMark = /^\s*&gt; ?/

const codeBlock: BlockRule = (lines, at, theme) => {
  const fence = FenceOpener.exec(lines[at])?.[1]
  if (!fence) return undefined
  const closer = endOfRun(lines, at + 1, line => !closesFence(line, fence))
  // The indent of the fence is that of a list around it. Python would not run with it.
  const indent = indentOf(lines[at])
  const written = lines.slice(at + 1, closer)
  const code = (indent ? written.map(line => line.slice(Math.min(indent, indentOf(line)))) : written).join('\n')
  const codeHtml = `<code class="md-code-block-code" style="${Styles.codeInBlock}">${code}</code>`
  return { html: `<pre class="md-code-block" style="${CodeStyles[theme].block}">${codeHtml}</pre>`, end: closer + 1 }
}

function headingHtml(level: number, text: string, theme: ColorTheme): string {
  const html = renderInlineMarkdown(text, theme)
  return `<h${level} class="md-heading" style="${Styles.headings[level - 1]}">${html}</h${level}>`
}

function withoutClosingMarks(heading: string): string {
  const text = heading.trimEnd()
  let end = text.length
  while (text[end - 1] === '#') end--
  return text[end - 1] === ' ' || text[end - 1] === '\t' ? text.slice(0, end).trimEnd() : text
}

const markedHeading: BlockRule = (lines, at, theme) => {
  const heading = readHeadingLine(lines[at])
  return heading && { html: headingHtml(heading.level, withoutClosingMarks(heading.text), theme), end: at + 1 }
}

const underlinedHeading: BlockRule = (lines, at, theme) => {
  const level = underlinedLevel(lines[at], lines[at + 1])
  return level ? { html: headingHtml(level, lines[at], theme), end: at + 2 } : undefined
}

const thematicBreak: BlockRule = (lines, at) => (isThematicBreak(lines[at]) ? { html: '<hr>', end: at + 1 } : undefined)

const quote: BlockRule = (lines, at, theme, depth) => {
  const end = depth < MAX_NESTING ? endOfRun(lines, at, line => QuoteMark.test(line)) : at
  if (end === at) return undefined
  const inner = lines.slice(at, end).map(line => line.replace(QuoteMark, ''))
  const html = renderMarkdownBlocks(inner, theme, depth + 1).join('')
  return { html: `<blockquote class="md-blockquote" style="${Styles.blockquote}">${html}</blockquote>`, end }
}

const table: BlockRule = (lines, at, theme) => {
  const text = readTable(lines, at)
  return text && { html: renderTable(text, theme), end: text.end }
}

/** The lines that belong to the list item `at` below its text, without their indent. */
function itemContinuation(lines: readonly string[], at: number, item: ListLine) {
  const listIndent = item.indent.length
  const beginsWithCode = fenceOpenedBy(item.text) !== undefined
  const inner = beginsWithCode ? [item.text] : []
  // An item does not end inside its code, whatever the lines there look like.
  let codeEnd = beginsWithCode ? endOfFence(lines, at)! : 0
  let end = at + 1
  for (; end < lines.length; end++) {
    const line = lines[end]
    if (end >= codeEnd) {
      if (isBlank(line)) {
        const next = lines[end + 1] ?? ''
        if (!isListLine(next) || indentOf(next) < listIndent) break
        continue
      }
      if (indentOf(line) <= listIndent) break
      codeEnd = endOfFence(lines, end) ?? 0
    }
    inner.push(line.slice(Math.min(indentOf(line), listIndent + 2)))
  }
  return { inner, end, beginsWithCode }
}

const list: BlockRule = (lines, at, theme, depth) => {
  const first = depth < MAX_NESTING ? readListLine(lines[at]) : undefined
  if (!first) return undefined

  const indent = first.indent.length
  let items = ''
  let end = at
  for (let item: typeof first | undefined = first; item; item = readListLine(lines[end] ?? '')) {
    if (item.indent.length !== indent || !item.number !== !first.number) break
    const continuation = itemContinuation(lines, end, item)
    const text = item.box ? `${item.box} ${item.text}` : item.text
    const ownHtml = continuation.beginsWithCode ? '' : renderInlineMarkdown(text, theme)
    const innerHtml = renderMarkdownBlocks(continuation.inner, theme, depth + 1).join('')
    items += `<li class="md-list-item" style="${Styles.li}">${ownHtml}${innerHtml}</li>`
    end = continuation.end
  }

  if (!first.number) return { html: `<ul class="md-list" style="${Styles.ul}">${items}</ul>`, end }
  const number = first.number.replace(/^0+(?=\d)/, '')
  const start = number === '1' ? '' : ` start="${number}"`
  return { html: `<ol class="md-ordered-list"${start} style="${Styles.ol}">${items}</ol>`, end }
}

function startsBlock(line: string): boolean {
  return (
    isListLine(line) ||
    readHeadingLine(line) !== undefined ||
    FenceOpener.test(line) ||
    isThematicBreak(line) ||
    QuoteMark.test(line)
  )
}

/** Every line break shows as written. */
export function renderLines(text: string, theme: ColorTheme): string {
  return renderInlineMarkdown(text, theme).replace(/\n/g, '<br>')
}

function paragraph(lines: readonly string[], at: number, theme: ColorTheme): Block {
  const end = endOfRun(lines, at + 1, (line, index) => {
    return !isBlank(line) && !startsBlock(line) && !isTableHead(line, lines[index + 1])
  })
  const html = renderLines(lines.slice(at, end).join('\n'), theme)
  return { html: `<p class="md-paragraph" style="${Styles.p}">${html}</p>`, end }
}

/** The first rule that applies to a line wins. */
const BlockRules = [codeBlock, markedHeading, underlinedHeading, thematicBreak, quote, table, list]

function blockAt(lines: readonly string[], at: number, theme: ColorTheme, depth: number): Block {
  for (const rule of BlockRules) {
    const block = rule(lines, at, theme, depth)
    if (block) return block
  }
  return paragraph(lines, at, theme)
}

/** The HTML of each top-level block. */
export function renderMarkdownBlocks(lines: readonly string[], theme: ColorTheme, depth = 0): string[] {
  const blocks: string[] = []
  for (let at = endOfRun(lines, 0, isBlank); at < lines.length;) {
    const { html, end } = blockAt(lines, at, theme, depth)
    blocks.push(html)
    at = endOfRun(lines, end, isBlank)
  }
  return blocks
}
