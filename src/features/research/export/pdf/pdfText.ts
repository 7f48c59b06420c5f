/** Text in a PDF without embedded fonts: ASCII in Helvetica (F2), all else by its code in the standard CJK font (F1). */

/** The widths of Helvetica's characters from space to "~", in thousandths of the font size. */
const ASCII_WIDTHS = `
  278 278 355 556 556 889 667 191 333 333 389 584 278 333 278 278 556 556 556 556 556 556 556 556 556 556 278 278 584
  584 584 556 1015 667 667 722 722 667 611 778 722 278 500 667 556 833 722 778 667 778 722 667 611 722 667 944 667 667
  611 278 278 278 469 556 333 556 556 500 556 556 278 556 556 222 222 500 222 833 556 556 556 556 333 500 278 556 500
  722 500 500 500 334 260 334 584`
  .trim()
  .split(/\s+/)
  .map(Number)

/** The font's encoding lacks U+00B7, which readers then draw as a box. It has the same dot under this code. */
const MIDDLE_DOT = '\u30fb'

/** The font's codes have two bytes, so a character beyond them is written as its first half. */
export function utf16Hex(text: string): string {
  return Array.from(text.replace(/·/g, MIDDLE_DOT), character =>
    character.charCodeAt(0).toString(16).padStart(4, '0'),
  ).join('')
}

/** A CJK character is as wide as the font size. */
export function textWidth(text: string, size: number): number {
  const widths = Array.from(text, character => ASCII_WIDTHS[character.charCodeAt(0) - 32] ?? 1000)
  return (widths.reduce((sum, width) => sum + width, 0) * size) / 1000
}

export function textOperations(text: string, size: number, x: number, y: number): string[] {
  let pen = x
  return (text.match(/[ -~]+|[^ -~]+/g) ?? []).map(run => {
    const isAscii = /^[ -~]/.test(run)
    const operand = isAscii ? `(${run.replace(/[()\\]/g, '\\$&')})` : `<${utf16Hex(run)}>`
    const operation = `BT /${isAscii ? 'F2' : 'F1'} ${size} Tf ${pen.toFixed(2)} ${y} Td ${operand} Tj ET`
    pen += textWidth(run, size)
    return operation
  })
}
