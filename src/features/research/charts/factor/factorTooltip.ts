/*
 * Builds the tooltip of a factor chart in two forms, HTML and canvas rich text. Both take their
 * content from `read`, so heading, names and values agree, and each then escapes the text in its
 * own way. An event without items gives an empty string.
 */
import { escapeHtml } from '@/utils/escapeHtml'
import { toNumberOrNull } from '@/utils/values'
import { valueText } from '../../results/format/looseValues'
import { axisValueLabel } from '../axes/axisLabels'
import { entriesOf } from '../chartOption'
import { richSegment, type RichStyles } from '../theme/richText'
import { attachCanvasTooltip } from '../theme/tooltip'
import type { FactorSeries } from './factorSeries'
import { isDateAxisChart, type FactorChartSource } from './factorSource'

const TextSize = { fontSize: 12, lineHeight: 20 }

export function factorTooltip(
  source: FactorChartSource,
  series: readonly FactorSeries[],
  formatValue: (value: unknown) => string,
) {
  function read(params: unknown) {
    const items = entriesOf(params)
    const [first] = items
    if (!first) return null

    // The first field that is there wins; the position in the source's dates is the last resort.
    const label = first.axisValueLabel ?? first.axisValue ?? first.name ?? source.dates[Number(first.dataIndex)]
    const rows = items.map(item => {
      const index = toNumberOrNull(item.seriesIndex) ?? 0
      // `index` is the place in `series`, so the list must be the one the chart draws, in the same
      // order.
      const name = valueText(item.seriesName ?? series[index]?.name)
      return { index, name, value: formatValue(item.value ?? item.data) }
    })
    return { heading: axisValueLabel(label, isDateAxisChart(source.key)), rows }
  }

  function toHtml(params: unknown): string {
    const content = read(params)
    if (!content) return ''
    const rows = content.rows.map(({ index, name, value }) => {
      const swatch = `<span style="color:${series[index]?.color}">●</span>`
      return `<div>${swatch} ${escapeHtml(name)}\u2002${escapeHtml(value)}</div>`
    })
    return `<div><strong>${escapeHtml(content.heading)}</strong>${rows.join('')}</div>`
  }

  function toRichText(params: unknown): string {
    const content = read(params)
    if (!content) return ''
    const rows = content.rows.map(
      ({ index, name, value }) => `{swatch${index}|●} ${richSegment('label', name)}  ${richSegment('value', value)}`,
    )
    return [richSegment('heading', content.heading), ...rows].join('\n')
  }

  const styles: RichStyles = { heading: { fontWeight: 600, ...TextSize }, label: TextSize, value: TextSize }
  // Rich text finds a style by its name, so each series needs the `swatch` entry that `toRichText`
  // writes: `swatch0` for the first, `swatch1` for the second.
  series.forEach(({ color }, index) => (styles[`swatch${index}`] = { color, ...TextSize }))
  return attachCanvasTooltip(toHtml, toRichText, styles, toHtml)
}
