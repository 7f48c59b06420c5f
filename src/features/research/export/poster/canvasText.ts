/*
 * Measures, shortens, wraps and draws text in one colour. Every decision on whether text fits goes
 * through the same measuring function, so cutting and wrapping agree even where widths are
 * estimated. Measuring changes the pen's font size, so drawing sets it again afterwards.
 */
import type { Pen, TextAlign, TextBaseline } from '@/platform/pictures/pen'
import { attempt } from '@/utils/attempt'
import { isFiniteNumber } from '@/utils/values'

interface TextStyle {
  size: number
  color: string
  /** Longer text ends in an ellipsis. */
  maxWidth: number
  align?: TextAlign
  baseline?: TextBaseline
}

const LATIN_WIDTH = 0.56

/** Estimates where the platform cannot measure. */
export function measureCanvasText(pen: Pen, text: string, size: number): number {
  pen.setFontSize(size)
  const measured = attempt(() => pen.measureText(text).width)
  // The native app answers 0 when it cannot reach its view.
  if (isFiniteNumber(measured) && measured > 0) return measured
  // At size 10, 'A' counts 5.6 and '长' counts 10; the ellipsis lies above 255 and also counts a
  // full 10.
  return Array.from(text).reduce((sum, letter) => sum + (letter.charCodeAt(0) > 255 ? size : LATIN_WIDTH * size), 0)
}

function cutWithEllipsis(pen: Pen, text: string, size: number, width: number): string {
  let kept = ''
  for (const character of text) {
    // The ellipsis is measured along with the text, so the result fits unless the ellipsis alone
    // is too wide.
    if (measureCanvasText(pen, `${kept}${character}…`, size) > width) break
    kept += character
  }
  return `${kept}…`
}

export function ellipsizeCanvasText(pen: Pen, text: string, size: number, width: number): string {
  return measureCanvasText(pen, text, size) <= width ? text : cutWithEllipsis(pen, text, size, width)
}

export function wrapCanvasText(pen: Pen, text: string, size: number, width: number, maxLines: number): string[] {
  const lines: string[] = []
  let line = ''
  for (const character of text.trim().replace(/\s+/g, ' ')) {
    // A line takes its first character even when that is too wide, so no empty line is pushed.
    if (line === '' || measureCanvasText(pen, line + character, size) <= width) {
      line += character
      continue
    }
    // Text remains but no further line is allowed, so this line gives up characters to make room
    // for the ellipsis.
    if (lines.length + 1 === maxLines) return [...lines, cutWithEllipsis(pen, line.trimEnd(), size, width)]
    lines.push(line.trimEnd())
    // A space at the break is dropped rather than opening the next line.
    line = character.trim()
  }
  return line ? [...lines, line] : lines
}

export function drawCanvasText(pen: Pen, text: string, x: number, y: number, style: TextStyle): void {
  if (!text) return
  const shown = ellipsizeCanvasText(pen, text, style.size, style.maxWidth)
  pen.setFontSize(style.size)
  pen.setFillStyle(style.color)
  pen.setTextAlign(style.align ?? 'left')
  pen.setTextBaseline(style.baseline ?? 'top')
  pen.fillText(shown, x, y)
}
