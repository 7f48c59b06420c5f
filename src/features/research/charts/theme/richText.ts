/** Canvas rich text: lines parted by line feeds, in which a styled piece is written "{style|text}". */

export interface RichStyle {
  color?: string
  fontWeight?: number
  fontSize?: number
  lineHeight?: number
  /** Makes the piece a cell of this width. */
  width?: number
}

export type RichStyles = Record<string, RichStyle>

interface RichPiece {
  text: string
  /** Absent for plain text. */
  style?: string
}

/** Keeps a text from breaking the markup around it. */
function richSafeText(text: string): string {
  return text
    .replace(/\{/g, '｛')
    .replace(/\}/g, '｝')
    .replace(/[\r\n]+/g, ' ')
}

export const richSegment = (style: string, text: string) => `{${style}|${richSafeText(text)}}`

/** The pieces of each line. */
export function parseRichText(richText: string): RichPiece[][] {
  return richText.split('\n').map(line => {
    // Splitting at two groups gives: plain text, style, styled text, plain text, and so on.
    const parts = line.split(/\{(\w+)\|([^{}]*)\}/)
    return parts.flatMap<RichPiece>((part, index) => {
      if (index % 3 === 0) return part ? [{ text: part }] : []
      return index % 3 === 1 ? [{ style: part, text: parts[index + 1] }] : []
    })
  })
}
