/**
 * Markdown comes from the agent and from files, so it is never trusted: the whole text is escaped first and tags are
 * built afterwards. No view cleans the result again.
 */
import type { ColorTheme } from '@/components/colors/themeTokens'
import { escapeHtml, unescapeHtml } from '@/utils/escapeHtml'
import { renderLines, renderMarkdownBlocks } from './blocks'
import { normalizeLineEnds } from './lines'

function blocksOf(text: string, theme: ColorTheme): string[] {
  return renderMarkdownBlocks(normalizeLineEnds(text).split('\n').map(escapeHtml), theme)
}

/** Adds to the style of the element that the HTML begins with. */
function withOuterStyle(html: string, style: string): string {
  return style ? html.replace(/^<[^>]* style="[^"]*/, `$&${style}`) : html
}

export function markdownToHtml(text: string, theme: ColorTheme = 'light'): string {
  const blocks = blocksOf(text, theme)
  const flushEdges = (index: number) =>
    (index === 0 ? 'margin-top:0;' : '') + (index === blocks.length - 1 ? 'margin-bottom:0;' : '')
  return blocks.map((html, index) => withOuterStyle(html, flushEdges(index))).join('')
}

/** For the text of a cell, a list item or a heading, where "1. " or "# " starts no new block. */
export function inlineMarkdownToHtml(text: string, theme: ColorTheme): string {
  return renderLines(escapeHtml(normalizeLineEnds(text)), theme)
}

/** What the text says, without its markup. Spaces stand between blocks. */
export function markdownToPlainText(text: string): string {
  const html = blocksOf(text, 'light').join('')
  return unescapeHtml(html.replace(/<\/?(?:strong|em|del|code|a)\b[^>]*>/g, '').replace(/<[^>]*>/g, ' '))
}
