import { ChartGreen, ChartRed } from '@/components/colors/chartPalette'
import type { ColorTheme } from '@/components/colors/themeTokens'
import { entriesOf } from '@/features/research/charts/chartOption'
import { richSegment } from '@/features/research/charts/theme/richText'
import { attachCanvasTooltip, TooltipInks, type CanvasTooltipFormatter } from '@/features/research/charts/theme/tooltip'
import { escapeHtml } from '@/utils/escapeHtml'
import { signTone } from '../format/numbers'
import { simulationChartPalette, type SimulationChartColors } from './palette'

interface ChartTooltipRow {
  label: string
  text: string
  /** Its sign picks the colour. */
  change?: number
}

export interface ChartTooltipContent {
  title: string
  rows: ChartTooltipRow[]
}

const toneOf = (row: ChartTooltipRow) => signTone(row.change) ?? 'value'

const richRun = (style: string, text: string) => richSegment(style, text.replace(/[{}\r\n]/g, ' '))

function richText({ title, rows }: ChartTooltipContent): string {
  const lines = rows.map(row => richRun('label', row.label) + richRun(toneOf(row), row.text))
  return [richRun('date', title), ...lines].join('\n')
}

/** `contentAt` is asked about the index of the hovered point; null shows no tooltip. */
export function buildChartTooltip(
  contentAt: (index: number) => ChartTooltipContent | null,
  theme: ColorTheme,
  compact = false,
): CanvasTooltipFormatter {
  const { tooltipText, axisLabel } = simulationChartPalette(theme, compact)
  const font = compact ? { fontSize: 11, lineHeight: 19 } : { fontSize: 12, lineHeight: 22 }
  const strong = (color: string) => ({ ...font, color, fontWeight: 600 })
  const styles = {
    date: strong(tooltipText),
    label: { ...font, color: axisLabel, width: 70 },
    value: strong(tooltipText),
    positive: strong(ChartRed),
    negative: strong(ChartGreen),
  }

  const inks = { ...TooltipInks, value: tooltipText }
  const htmlRow = (row: ChartTooltipRow) =>
    '<div style="display:flex;align-items:baseline;justify-content:space-between;white-space:nowrap">' +
    `<span style="margin-right:20px;color:${TooltipInks.label}">${escapeHtml(row.label)}</span>` +
    `<span style="color:${inks[toneOf(row)]};font-weight:600;font-variant-numeric:tabular-nums">` +
    `${escapeHtml(row.text)}</span></div>`

  const html = ({ title, rows }: ChartTooltipContent) =>
    `<div style="font-size:${font.fontSize}px;line-height:${font.lineHeight}px">` +
    `<div style="margin-bottom:3px;color:${tooltipText};font-weight:600">${escapeHtml(title)}</div>` +
    `${rows.map(htmlRow).join('')}</div>`

  const formatter = (write: (content: ChartTooltipContent) => string) => (params: unknown) => {
    const index = entriesOf(params)[0]?.dataIndex
    const content = typeof index === 'number' ? contentAt(index) : null
    return content ? write(content) : ''
  }

  return attachCanvasTooltip(formatter(html), formatter(richText), styles, formatter(html))
}

/** What a tooltip on the axis needs beside its formatter. */
export function tooltipLook(colors: SimulationChartColors, fontSize: number) {
  return {
    trigger: 'axis',
    renderMode: 'html',
    confine: true,
    backgroundColor: colors.tooltipSurface,
    borderColor: colors.tooltipBorder,
    textStyle: { color: colors.tooltipText, fontSize },
  }
}
