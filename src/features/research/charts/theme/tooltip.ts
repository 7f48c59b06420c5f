import { escapeHtml } from '@/utils/escapeHtml'
import { ownValue } from '@/utils/values'
import { parseRichText, type RichStyle, type RichStyles } from './richText'

/** `params` is what the charting library says about the hovered points: one record or a list, see `entriesOf`. */
type TooltipFormatter = (params: unknown) => string

/** A formatter whose content the chart host shows in its own overlay, the same way on every platform. */
export interface CanvasTooltipFormatter extends TooltipFormatter {
  canvasFormatter: TooltipFormatter
  canvasRich?: RichStyles
  /** Without it the overlay converts the rich text. It is shown as it is: escape every inserted text. */
  canvasHtml?: TooltipFormatter
}

const SAFE_COLOR = /^(#[0-9a-f]{3,8}|rgba?\([\d.,\s%]+\))$/i

/** By the name of a rich style. The charts' own grey, red and green suit lines, but are too faint for small text. */
export const TooltipInks = {
  label: 'var(--muted-foreground)',
  note: 'var(--muted-foreground)',
  positive: 'var(--color-up)',
  negative: 'var(--color-down)',
}

export function attachCanvasTooltip(
  formatter: TooltipFormatter,
  canvasFormatter: TooltipFormatter,
  canvasRich: RichStyles,
  canvasHtml?: TooltipFormatter,
): CanvasTooltipFormatter {
  return Object.assign(formatter, { canvasFormatter, canvasRich, canvasHtml })
}

export function isCanvasTooltip(formatter: unknown): formatter is CanvasTooltipFormatter {
  return typeof formatter === 'function' && 'canvasFormatter' in formatter
}

function inlineStyle(name: string, { color = '', fontWeight, fontSize = 12, width }: RichStyle = {}): string {
  const safeColor = ownValue(TooltipInks, name) ?? (SAFE_COLOR.test(color) ? color : '#171717')
  const cell = width === undefined ? '' : `display:inline-block;width:${width}px;`
  return `color:${safeColor};font-weight:${fontWeight === 600 ? 600 : 400};font-size:${fontSize}px;${cell}`
}

export function richTextToHtml(richText: string, styles: RichStyles): string {
  const lines = parseRichText(richText).map(pieces =>
    pieces.map(({ text, style }) =>
      style
        ? `<span style="${inlineStyle(style, ownValue(styles, style))}">${escapeHtml(text)}</span>`
        : escapeHtml(text),
    ),
  )
  // A line that is too long wraps: cut off at the edge, "× 1000" would read as "× 10".
  return lines.map(pieces => `<div style="line-height:20px">${pieces.join('')}</div>`).join('')
}
