/** Fits an option to the device: the user's font size, colours the canvas can draw, tooltips as an overlay. */
import { isRecord, type UnknownRecord } from '@/utils/values'
import type { ChartOption } from '../chartOption'
import { canvasSafeColor } from '../theme/colors'
import type { RichStyles } from '../theme/richText'
import { isCanvasTooltip, richTextToHtml, type CanvasTooltipFormatter } from '../theme/tooltip'
import { scaledFontSize } from '../theme/useFontScale'
import type { Point, TooltipLook, TooltipOverlay } from './tooltipOverlay'

/** The native canvas paints a colour that it cannot read black. */
const CanvasColorKeys = new Set([
  'color',
  'color0',
  'backgroundColor',
  'borderColor',
  'borderColor0',
  'shadowColor',
  'fillerColor',
  'inactiveColor',
])

type OverlayControls = Pick<TooltipOverlay, 'show' | 'moveTo'>

function raiseFontSizes(html: string): string {
  // Only inside tags: the same words in a series name are the user's text.
  return html.replace(/<[^>]*>/g, tag =>
    tag.replace(/font-size\s*:\s*(\d*\.?\d+)px/gi, (_, size) => `font-size:${Number(size) + 1}px`),
  )
}

/** A deep copy; the option itself stays as it is. */
export function adaptOption(option: ChartOption, fontScale: number, overlay: OverlayControls): ChartOption {
  function adaptRecord(record: UnknownRecord): UnknownRecord {
    const copy: UnknownRecord = {}
    for (const key of Object.keys(record)) copy[key] = adapt(record[key], key)
    return copy
  }

  function adapt(value: unknown, key: string): unknown {
    if (typeof value === 'number') {
      if (key === 'fontSize') return scaledFontSize(value, fontScale)
      return key === 'lineHeight' ? value * fontScale : value
    }
    if (typeof value === 'string') return CanvasColorKeys.has(key) ? canvasSafeColor(value) : value
    if (Array.isArray(value)) return value.map(item => adapt(item, key))
    if (!isRecord(value)) return value

    const copy = adaptRecord(value)
    if (key === 'tooltip' && isCanvasTooltip(value.formatter)) return overlayTooltip(copy, value.formatter)
    // By default the library swallows every drag, and a swipe that starts on a chart could not scroll the page.
    if (key === 'dataZoom' && value.type === 'inside') copy.preventDefaultMouseMove ??= false
    return copy
  }

  /** The library still finds the hovered points and draws the pointer; its own box stays empty and invisible. */
  function overlayTooltip(tooltip: UnknownRecord, { canvasFormatter, canvasRich, canvasHtml }: CanvasTooltipFormatter) {
    const styles = adaptRecord(canvasRich ?? {}) as RichStyles
    return {
      ...tooltip,
      renderMode: 'richText',
      backgroundColor: 'transparent',
      borderWidth: 0,
      shadowBlur: 0,
      padding: 0,
      formatter(params: unknown) {
        const richText = canvasFormatter(params)
        const html = canvasHtml ? raiseFontSizes(canvasHtml(params)) : richTextToHtml(richText, styles)
        overlay.show(richText, html, tooltip as TooltipLook)
        return ''
      },
      position(pointer: Point, _params: unknown, _element: unknown, _rect: unknown, size: { viewSize: Point }) {
        overlay.moveTo(pointer, size.viewSize)
        return pointer
      },
    }
  }

  return { ...adaptRecord(option), animation: false }
}
