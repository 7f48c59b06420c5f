/** The lines of values above each pane. They are page text over the chart, which only leaves room for them. */
import type { ChartReadoutItem } from '@/features/research/charts/readouts/readoutItem'
import { richSegment } from '@/features/research/charts/theme/richText'
import type { ChartPaneBox } from './geometry'

export interface LegendPart {
  /** The longest text that the part has for any bar. */
  widest: string
  textAt(index: number): string
  colorAt(index: number): string
}

export interface PaneLegend {
  id: string
  parts: LegendPart[]
  minLines: number
}

/** The legend's text at the user's largest font size. */
const MEASURED_FONT_SIZE = 12.25
const PART_GAP = 12
const LINE_HEIGHT = 18
const PADDING = 4
const FIRST_WIDE_CHARACTER = 0x2e80

export function legendTextWidth(text: string): number {
  let width = 0
  for (const character of text) width += character.codePointAt(0)! >= FIRST_WIDE_CHARACTER ? 1 : 0.54
  return width * MEASURED_FONT_SIZE
}

/** The places of the texts, line by line. */
function wrapLegendParts(texts: readonly string[], width: number): number[][] {
  const lines: number[][] = []
  let used = Infinity
  texts.forEach((text, place) => {
    const needed = legendTextWidth(text) + PART_GAP
    if (used + needed > width) {
      lines.push([])
      used = 0
    }
    lines[lines.length - 1].push(place)
    used += needed
  })
  return lines
}

export const headingPart = (text: string, color: string): LegendPart => ({
  widest: text,
  textAt: () => text,
  colorAt: () => color,
})

/** Takes the legend's room from the top of its pane: enough for the widest texts, so the pointer never moves a pane. */
export function addPaneLegend({ id, parts, minLines }: PaneLegend, pane: ChartPaneBox, width: number, color: string) {
  const widest = parts.map(part => part.widest)
  const lineCount = Math.max(minLines, wrapLegendParts(widest, width).length)
  const height = parts.length > 0 ? LINE_HEIGHT * lineCount + 2 * PADDING : 0

  function readoutAt(index: number): ChartReadoutItem[] {
    if (parts.length === 0) return []
    const texts = parts.map(part => part.textAt(index))
    const lines = wrapLegendParts(texts, width).map(line => line.map(at => richSegment(`part${at}`, texts[at])))
    const rich = Object.fromEntries(parts.map((part, at) => [`part${at}`, { color: part.colorAt(index) }]))
    const place = { top: pane.top + PADDING, left: pane.left + PADDING, right: pane.right + PADDING }
    const text = lines.map(line => line.join('  ')).join('\n')
    return [{ id, ...place, text, textStyle: { color, fontSize: 10, lineHeight: 16, rich } }]
  }

  return { grid: { ...pane, top: pane.top + height, height: Math.max(1, pane.height - height) }, readoutAt }
}
