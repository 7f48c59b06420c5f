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

function stylesFor(theme: ColorTheme): Record<string, string> {
  const { card, foreground } = themeTokens(theme)
  const codeGround = `background:${theme === 'dark' ? card : '#f3f3f1'};border:${LINE};`
  const headings = HeadingSizes.map((size, index) => [
    `h${index + 1}`,
    `font-size:${size}em;font-weight:650;line-height:1.3;margin:${SPACE_ABOVE_HEADING}em 0 .5em;`,
  ])
  return {
    ...Object.fromEntries(headings),
    p: `${GAP}line-height:1.7;`,
    ul: `${GAP}padding-left:1.6em;list-style:disc;`,
    ol: `${GAP}padding-left:1.6em;list-style:decimal;`,
    li: 'margin:.25em 0;line-height:1.7;',
    blockquote:
      `${GAP}padding-left:.9em;color:#808080;color:var(--muted-foreground,#808080);` +
      'border-left:3px solid #d4d4d2;border-left-color:var(--markdown-quote-border,#d4d4d2);',
    // The margin is the usual gap, counted in the block's smaller letters.
    pre:
      `margin:${BLOCK_GAP / 0.875}em 0;padding:.9em 1.1em;${codeGround}border-radius:10px;color:${foreground};` +
      `${MONOSPACE}font-size:.875em;line-height:1.6;white-space:pre;overflow-x:auto;max-width:100%;box-sizing:border-box;`,
    code: 'font:inherit;color:inherit;',
    inlineCode: `padding:.08em .32em;${codeGround}border-radius:5px;color:inherit;${MONOSPACE}font-size:.9em;line-height:1;`,
    table: TABLE,
    wideTable: `${TABLE}border-collapse:separate;border-spacing:0;border:${LINE};border-width:1px 0 0 1px;`,
    th: `${CELL}font-weight:650;background:rgba(128,128,128,.08);`,
    td: CELL,
    a: 'color:#2350c4;color:var(--markdown-external-link,#2350c4);text-decoration:underline;',
    strong: 'font-weight:650;',
    em: 'font-style:italic;',
    del: 'text-decoration:line-through;',
  }
}

const Styles = { light: stylesFor('light'), dark: stylesFor('dark') }

/** For an element that a view draws by itself. */
export function elementStyle(name: 'pre' | 'code' | 'table' | 'wideTable', theme: ColorTheme): string {
  return Styles[theme][name]
}

/**
 * The browser looks for collapsed lines at every column of every row, however few cells the row has. A table with more
 * columns gets the class "md-wide", and each of its lines belongs to one cell.
 */
const MAX_COLLAPSED_COLUMNS = 64

export function isWideTable(columns: number): boolean {
  return columns > MAX_COLLAPSED_COLUMNS
}

/** Text is escaped, so every "<" opens one of our own tags. */
const OpeningTag = /<[a-z][^>]*>/g

/** A long text repeats the same dozen tags thousands of times. */
const knownTags = { light: new Map<string, string>(), dark: new Map<string, string>() }

function styleOf(tag: string, styles: Record<string, string>): string | undefined {
  const [name] = tag.slice(1).split(/[ >]/, 1)
  if (name === 'code' && tag.includes('inline-code')) return styles.inlineCode
  const isWide = tag.includes('md-wide')
  if (name === 'table' && isWide) return styles.wideTable
  if (name !== 'td' && name !== 'th') return styles[name]
  const lines = isWide ? 'border-width:0 1px 1px 0;' : ''
  // The mini-program drops the attribute.
  return `${styles[name]}${lines}text-align:${/align="(\w+)"/.exec(tag)?.[1]};`
}

function styledTag(tag: string, theme: ColorTheme, addedStyle = ''): string {
  const style = styleOf(tag, Styles[theme])
  const styled = style ? `${tag.slice(0, -1)} style="${style}${addedStyle}">` : tag
  // Addresses and start numbers have no end of forms.
  if (!addedStyle && !/ (?:href|start)=/.test(tag)) knownTags[theme].set(tag, styled)
  return styled
}

/** `outerStyle` is added to the style of the element that the HTML begins with. */
export function withStyles(html: string, theme: ColorTheme, outerStyle = ''): string {
  return html.replace(OpeningTag, (tag, offset: number) => {
    if (offset === 0 && outerStyle) return styledTag(tag, theme, outerStyle)
    return knownTags[theme].get(tag) ?? styledTag(tag, theme)
  })
}
