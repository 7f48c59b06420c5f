/** The look of converted markdown. It travels as inline styles, because a rich-text view may ignore style sheets. */
import { themeTokens, type ColorTheme } from '@/components/colors/themeTokens'

/** In em, for the levels 1 to 6. */
export const HeadingSizes = [1.6, 1.35, 1.15, 1, 1, 1]
/** In em of the running text. */
export const BLOCK_GAP = 0.75
/** In em of the heading itself. */
export const SPACE_ABOVE_HEADING = 1.25

const GAP = `margin:${BLOCK_GAP}em 0;`
const LINE = '1px solid rgba(128,128,128,.22)'
const MONOSPACE = 'font-family:monospace;font-family:var(--font-mono,monospace);'
/** In em, on each side of a cell's text. */
export const CELL_SPACE = 0.7
const TABLE = 'width:100%;border-collapse:collapse;table-layout:fixed;font-size:inherit;line-height:1.5;'
const CELL = `padding:.45em ${CELL_SPACE}em;border:${LINE};`

/** Of the elements that look the same in both themes. */
export const Styles = {
  headings: HeadingSizes.map(
    size => `font-size:${size}em;font-weight:650;line-height:1.3;margin:${SPACE_ABOVE_HEADING}em 0 .5em;`,
  ),
  p: `${GAP}line-height:1.7;`,
  ul: `${GAP}padding-left:1.6em;list-style:disc;`,
  ol: `${GAP}padding-left:1.6em;list-style:decimal;`,
  li: 'margin:.25em 0;line-height:1.7;',
  blockquote:
    `${GAP}padding-left:.9em;color:#808080;color:var(--muted-foreground,#808080);` +
    'border-left:3px solid #d4d4d2;border-left-color:var(--markdown-quote-border,#d4d4d2);',
  codeInBlock: 'font:inherit;color:inherit;',
  table: TABLE,
  wideTable: `${TABLE}border-collapse:separate;border-spacing:0;border:${LINE};border-width:1px 0 0 1px;`,
  th: `${CELL}font-weight:650;background:rgba(128,128,128,.08);`,
  td: CELL,
  a: 'color:#2350c4;color:var(--markdown-external-link,#2350c4);text-decoration:underline;',
  strong: 'font-weight:650;',
  em: 'font-style:italic;',
  del: 'text-decoration:line-through;',
}

function codeStylesFor(theme: ColorTheme) {
  const { card, foreground } = themeTokens(theme)
  const ground = `background:${theme === 'dark' ? card : '#f3f3f1'};border:${LINE};`
  return {
    // The margin is the usual gap, counted in the block's smaller letters.
    block:
      `margin:${BLOCK_GAP / 0.875}em 0;padding:.9em 1.1em;${ground}border-radius:10px;color:${foreground};` +
      `${MONOSPACE}font-size:.875em;line-height:1.6;white-space:pre;overflow-x:auto;max-width:100%;box-sizing:border-box;`,
    inline: `padding:.08em .32em;${ground}border-radius:5px;color:inherit;${MONOSPACE}font-size:.9em;line-height:1;`,
  }
}

export const CodeStyles = { light: codeStylesFor('light'), dark: codeStylesFor('dark') }

/**
 * The browser looks for collapsed lines at every column of every row, however few cells the row has. A table with more
 * columns gets the class "md-wide", and each of its lines belongs to one cell.
 */
const MAX_COLLAPSED_COLUMNS = 64

export function isWideTable(columns: number): boolean {
  return columns > MAX_COLLAPSED_COLUMNS
}
