/**
 * A long list is drawn in pieces, one below the other, as a long table is: only the last one changes while items arrive,
 * and none is too big for the mini-program to send to its view.
 */

interface OpenElement {
  tag: string
  /** Where its tag stands in the piece. */
  at: number
  /** Of a list, so far. */
  items: number
}

const PIECE_CHARACTERS = 8000

/** Lists, and what can stand around them. */
const ListTags = /(<\/(?:ul|ol|li|blockquote)>|<(?:ul|ol|li|blockquote) [^>]*>)/

function withStyle(tag: string, style: string): string {
  return `${tag.slice(0, -2)}${style}">`
}

function closingTag(tag: string): string {
  return `</${tag.slice(1, tag.indexOf(' '))}>`
}

/** The tag with which an element that a cut divides goes on. */
function continuedTag({ tag, items }: OpenElement, isInnermost: boolean): string {
  if (tag.startsWith('<li')) return withStyle(tag, 'margin-top:0 !important;list-style:none;')
  const first = Number(/ start="(\d+)"/.exec(tag)?.[1] ?? 1)
  // An item that goes on takes its number again.
  const start = ` start="${first + items - (isInnermost ? 0 : 1)}"`
  const numbered = tag.startsWith('<ol') ? tag.replace(/ start="\d+"/, '').replace(' style=', `${start} style=`) : tag
  return withStyle(numbered, 'margin-top:0 !important;')
}

/** Cuts styled HTML between the items of its long lists, also of nested ones. */
export function cutLongLists(html: string): string[] {
  if (html.length <= PIECE_CHARACTERS) return [html]

  const pieces: string[] = []
  const open: OpenElement[] = []
  let piece: string[] = []
  let length = 0

  function cut() {
    for (const { at } of open) piece[at] = withStyle(piece[at], 'margin-bottom:0 !important;')
    pieces.push(open.reduceRight((text, { tag }) => text + closingTag(tag), piece.join('')))
    piece = open.map((element, depth) => {
      element.at = depth
      return continuedTag(element, depth === open.length - 1)
    })
    length = 0
  }

  html.split(ListTags).forEach((part, index) => {
    const isTag = index % 2 === 1
    let written = part
    if (isTag && part[1] === '/') open.pop()
    else if (isTag) {
      const list = open[open.length - 1]
      const isItem = part.startsWith('<li')
      // The line beside a quote must not be interrupted.
      if (
        isItem &&
        list.items > 0 &&
        length >= PIECE_CHARACTERS &&
        !open.some(({ tag }) => tag.startsWith('<blockquote'))
      ) {
        cut()
        written = withStyle(part, 'margin-top:0;')
      }
      if (isItem) list.items++
      open.push({ tag: part, at: piece.length, items: 0 })
    }
    piece.push(written)
    length += written.length
  })
  pieces.push(piece.join(''))
  return pieces
}
