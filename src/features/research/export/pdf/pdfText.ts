/** Text in a PDF without embedded fonts: ASCII in Helvetica (F2), all else by its code in the standard CJK font (F1). */

/** Helvetica's mean glyph width, as a share of the font size. */
const ASCII_ADVANCE = 0.55

/** The font's encoding lacks U+00B7, which readers then draw as a box. It has the same dot under this code. */
const MIDDLE_DOT = '\u30fb'

/** The font's codes have two bytes, so a character beyond them is written as its first half. */
export function utf16Hex(text: string): string {
  return Array.from(text.replace(/·/g, MIDDLE_DOT), character =>
    character.charCodeAt(0).toString(16).padStart(4, '0'),
  ).join('')
}

export function textOperations(text: string, size: number, x: number, y: number): string[] {
  let pen = x
  return (text.match(/[ -~]+|[^ -~]+/g) ?? []).map(run => {
    const isAscii = /^[ -~]/.test(run)
    const operand = isAscii ? `(${run.replace(/[()\\]/g, '\\$&')})` : `<${utf16Hex(run)}>`
    const operation = `BT /${isAscii ? 'F2' : 'F1'} ${size} Tf ${pen.toFixed(2)} ${y} Td ${operand} Tj ET`
    pen += isAscii ? run.length * size * ASCII_ADVANCE : Array.from(run).length * size
    return operation
  })
}
