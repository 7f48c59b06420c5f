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
/** A cell that would need more lines than this widens its column. */
const MAX_LINES = 4

/** From here on: Chinese, full-width punctuation and their like. */
const FIRST_WIDE_CODE = 0x2e80
/** An amount, a ratio, a date or a code: "-12,345.60", "8.6%", "600519.SH". */
const Figure = /[-+]?\d[\w.,:%/-]*/g

const withoutTags = (html: string) => (html.includes('<') ? html.replace(/<[^>]*>/g, '') : html)

function widthOf(text: string): number {
  let width = 0
  for (let at = 0; at < text.length; at++) width += text.charCodeAt(at) >= FIRST_WIDE_CODE ? WIDE_CHARACTER : 1
  return width
}

/** The least width at which no figure of the cell is broken in two, and its text takes only a few lines. */
function widthNeededBy(text: string): number {
  const figures: string[] = text.match(Figure) ?? []
  // One more, because "%" and capitals are wider than a digit.
  return figures.reduce((width, figure) => Math.max(width, figure.length + 1), widthOf(text) / MAX_LINES)
}

/** The header and the first row decide, so that later rows move and re-wrap nothing, unless one could not be read. */
function firstWidth(header: string, first = ''): number {
  const least = widthOf(first) > first.length ? MIN_NAME_WIDTH : MIN_WIDTH
  return Math.max(least, Math.min(widthOf(header), MAX_HEADER_WIDTH), widthOf(first) + SPARE_WIDTH)
}

/** The widths after more rows. Cells and header are HTML. `widthsBefore` is empty for the first rows. */
export function columnWidths(header: readonly string[], rows: string[][], widthsBefore: readonly number[]): number[] {
  const widths = header.map(
    (title, column) => widthsBefore[column] ?? firstWidth(withoutTags(title), withoutTags(rows[0]?.[column] ?? '')),
  )
  // By rows: a short one may hold few of thousands of columns.
  for (const cells of rows) {
    cells.forEach((cell, column) => {
      const needed = cell.length + 1 > widths[column] ? widthNeededBy(withoutTags(cell)) : 0
      if (needed > widths[column]) widths[column] = needed + SPARE_WIDTH
    })
  }
  return widths
}

export function widthInPx(width: number): number {
  return Math.round(Math.min(width, MAX_WIDTH) * CHARACTER_PX)
}
