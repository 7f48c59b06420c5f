/*
 * Writes the tooltip for one place on the comparison chart, both as HTML and as the rich text that
 * a canvas can draw. The hover parameters are turned into a place on the axis, the place into a
 * time, and the time into one row per curve that has a value there. Both writers get the same
 * rows, so the two forms show the same figures in the same order. Styles and rows are linked by
 * swatch names built from each curve's place in the comparison.
 */
import type { ResearchAssetKind } from '@/services/api/records/research'
import { escapeHtml } from '@/utils/escapeHtml'
import { listOrEmpty } from '@/utils/values'
import { entriesOf } from '../../../charts/chartOption'
import { richSegment, type RichStyles } from '../../../charts/theme/richText'
import { attachCanvasTooltip } from '../../../charts/theme/tooltip'
import { formatCandidateMetric } from '../../../results/tuning/candidateMetrics'
import { isPresent, valueText } from '../../../results/format/looseValues'
import { formatFixedPercent } from '../../../results/format/numberText'
import type { Comparison, Curve } from './comparisonCurves'

interface TooltipRow {
  curve: Curve
  /** The curve's place among all, which names its swatch. */
  place: number
  valueText: string
}

// The light theme's; `applyChartTheme` exchanges them.
const [TEXT, MUTED, RULE] = ['#171717', '#737373', '#ededed']

/**
 * Tries the axis value of each entry first, then the x of its data, then its name. A number such
 * as 3.4 comes from between two points and is rounded to 3; a string of digits is also read as a
 * place, and other text is looked up among the labels. Text that isn't found gives -1, which leads
 * to no time, no rows and an empty tooltip.
 */
function hoveredPosition(params: unknown, labels: string[]): number {
  const entries = entriesOf(params)
  const value = [
    ...entries.map(entry => entry.axisValue),
    ...entries.map(entry => listOrEmpty(entry.value)[0]),
    ...entries.map(entry => entry.name),
  ].find(isPresent)
  if (typeof value === 'number') return Math.round(value)
  return /^\d+$/.test(valueText(value)) ? Number(value) : labels.indexOf(valueText(value))
}

/** The highest first. */
function rowsAt(kind: ResearchAssetKind, curves: Curve[], time: string): TooltipRow[] {
  return curves
    .flatMap((curve, place) => {
      // A gap and a time the curve doesn't have are treated alike: the curve gets no row. The
      // start isn't a key of any curve's values, so hovering there gives no rows. Equal values are
      // listed by candidate index.
      const value = curve.values.get(time) ?? null
      return value === null ? [] : { curve, place, value }
    })
    .sort((a, b) => b.value - a.value || a.curve.index - b.curve.index)
    .map(({ curve, place, value }) => ({
      curve,
      place,
      valueText: kind === 'factor' ? formatFixedPercent(value) : formatCandidateMetric(kind, 'total_return', value),
    }))
}

function richText(date: string, rows: TooltipRow[]): string {
  // The style names used here must be the ones that richStyles defines. Place was taken before
  // sorting, so the swatch keeps its curve's colour wherever the row ends up.
  const lines = rows.flatMap(({ curve, place, valueText }) => [
    `${richSegment(`swatch${place}`, '●')} ${richSegment('name', curve.shortName)}  ${richSegment('value', valueText)}`,
    ...curve.parameters.split('\n').map(line => `  ${richSegment('params', line)}`),
  ])
  return [richSegment('date', date), ...lines].join('\n')
}

/**
 * Names, parameter lines and values are escaped as they are put into the markup.
 */
function htmlRow({ curve, valueText }: TooltipRow): string {
  // Side by side: with a line for each, the rows of six candidates would reach far below the chart.
  const parameters = curve.parameters
    .split('\n')
    .map(line => `<span style="display:inline-block;margin-right:8px">${escapeHtml(line)}</span>`)
    .join('')
  return (
    `<div style="display:flex;margin-top:4px;padding-top:4px;border-top:1px solid ${RULE};font-size:12px">` +
    `<span style="margin-right:6px;color:${curve.color}">●</span>` +
    `<div style="flex:1;min-width:0"><div style="font-weight:600">${escapeHtml(curve.shortName)}</div>` +
    `<div style="color:${MUTED};font-size:11px;line-height:16px">${parameters}</div></div>` +
    `<span style="margin-left:12px;font-weight:600;white-space:nowrap">${escapeHtml(valueText)}</span></div>`
  )
}

function html(date: string, rows: TooltipRow[]): string {
  return `<div style="font-weight:600;font-size:12px">${escapeHtml(date)}</div>${rows.map(htmlRow).join('')}`
}

/**
 * Has a swatch for each curve, not just the hovered ones, because the styles are handed over once
 * while the rows change with each hover.
 */
function richStyles(curves: Curve[]): RichStyles {
  const strong = { color: TEXT, fontWeight: 600, fontSize: 12, lineHeight: 20 }
  return {
    date: { ...strong, lineHeight: 22 },
    name: strong,
    value: strong,
    params: { color: MUTED, fontSize: 11, lineHeight: 18 },
    ...Object.fromEntries(curves.map(({ color }, place) => [`swatch${place}`, { ...strong, color }])),
  }
}

export function comparisonTooltip(kind: ResearchAssetKind, { curves, labels, labelTexts }: Comparison) {
  // Takes the writer as an argument, so finding the place and collecting the rows is shared by
  // both forms.
  const formatter = (write: typeof html) => (params: unknown) => {
    const position = hoveredPosition(params, labels)
    // Curves are keyed by the raw label, while the reader sees the text at the same index; the two
    // lists must stay in step.
    const rows = rowsAt(kind, curves, labels[position])
    return rows.length ? write(labelTexts[position], rows) : ''
  }
  return attachCanvasTooltip(formatter(html), formatter(richText), richStyles(curves), formatter(html))
}
