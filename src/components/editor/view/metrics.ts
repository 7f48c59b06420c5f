/** In px. The styles of the code use the same figures. */
export const LINE_HEIGHT = 20
export const CODE_PADDING = 12

const LOWEST_BODY = 80
/** Of a body whose height follows its lines. */
const HIGHEST_BODY = 520

export function bodyHeight(lineCount: number, minHeight = 0): number {
  const wanted = LINE_HEIGHT * lineCount + 2 * CODE_PADDING
  return Math.min(Math.max(wanted, minHeight > 0 ? minHeight : LOWEST_BODY), HIGHEST_BODY)
}

/** 42 px hold three digits; longer numbers widen the gutter. */
export function gutterWidth(lineCount: number): number {
  return Math.max(42, String(lineCount).length * 10 + 8)
}
