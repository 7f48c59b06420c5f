/*
 * Supplies the charts' fonts and colours for a theme, and recolours finished light options.
 * `applyChartTheme` lays the values of `researchChartTheme` over or under those of the option and
 * hands a canvas tooltip to `recolorFormatter`. It builds new records along the way, so the option
 * passed in keeps its light colours and can be themed again.
 */
import { chartPalette, type ChartPalette } from '@/components/colors/chartPalette'
import type { ColorTheme } from '@/components/colors/themeTokens'
import { objectOrEmpty } from '@/utils/values'
import type { ChartOption } from '../chartOption'
import { attachCanvasTooltip, isCanvasTooltip, type CanvasTooltipFormatter } from './tooltip'

const FONT_FAMILY = 'Geist, Inter, system-ui, sans-serif'

export function researchChartTheme(theme: ColorTheme = 'light') {
  const palette = chartPalette(theme)
  const textStyle = { fontFamily: FONT_FAMILY, fontSize: 12, color: palette.tooltipText }
  const axisLabel = { fontFamily: FONT_FAMILY, fontSize: 10, color: palette.axisLabel }
  // Only what has a ground counts with its padding when labels make room for each other: dates would touch.
  const spacedLabel = { ...axisLabel, backgroundColor: 'transparent', padding: [0, 4] }
  const line = { lineStyle: { color: palette.axisLine } }
  // A fitted axis ends at odd values, whose labels would crowd the round ones.
  const yAxis = {
    axisLabel: { ...axisLabel, showMinLabel: false, showMaxLabel: false },
    axisLine: line,
    splitLine: { ...line, showMinLine: false, showMaxLine: false },
  }
  return {
    textStyle,
    tooltip: { textStyle, backgroundColor: palette.tooltipSurface, borderColor: palette.tooltipBorder, borderWidth: 1 },
    xAxis: { axisLabel: spacedLabel, axisLine: line, splitLine: line },
    yAxis: [yAxis, { ...yAxis, splitLine: { ...yAxis.splitLine, show: false } }],
  }
}

export function linePointer(palette: ChartPalette) {
  return { type: 'line', lineStyle: { color: palette.axisLabel, opacity: 0.45 } }
}

/**
 * Wraps the formatter instead of changing it. `attachCanvasTooltip` assigns its properties to the
 * function it is given, so passing `formatter` itself would recolour the light option too.
 */
function recolorFormatter(formatter: CanvasTooltipFormatter, palette: ChartPalette): CanvasTooltipFormatter {
  // The greys are matched as literal lower-case text in the finished HTML; a light formatter that
  // writes them differently keeps its colours.
  const html = (params: unknown) =>
    (formatter(params) ?? '').replace(/#737373/g, palette.axisLabel).replace(/#ededed/g, palette.axisLine)

  const { tooltipText, axisLabel } = palette
  const colors = { date: tooltipText, name: tooltipText, value: tooltipText, params: axisLabel }
  const styles = { ...formatter.canvasRich }
  for (const [name, color] of Object.entries(colors)) {
    // Only styles that exist are recoloured, each as a new record, since the outer copy still
    // shares its entries with the light formatter.
    if (styles[name]) styles[name] = { ...styles[name], color }
  }
  // `html` is passed twice: as the formatter and as the overlay's content, which would otherwise
  // be converted from the rich text.
  return attachCanvasTooltip(html, formatter.canvasFormatter, styles, html)
}

/** Gives an option that was built for the light theme, with one x and one y axis, the colours of `theme`. */
export function applyChartTheme(option: ChartOption, theme: ColorTheme = 'light'): ChartOption {
  const palette = chartPalette(theme)
  const base = researchChartTheme(theme)
  const [tooltip, xAxis, yAxis] = [option.tooltip, option.xAxis, option.yAxis].map(objectOrEmpty)
  const { formatter } = tooltip

  // The order of the spreads decides who wins. The theme overrides the tooltip's colours, while an
  // axis label's own settings override the theme: a font size of 9 stays 9, and a missing colour
  // is filled in.
  return {
    ...option,
    textStyle: base.textStyle,
    tooltip: {
      ...tooltip,
      ...base.tooltip,
      axisPointer: linePointer(palette),
      formatter: isCanvasTooltip(formatter) && formatter.canvasRich ? recolorFormatter(formatter, palette) : formatter,
    },
    xAxis: {
      ...xAxis,
      axisLine: base.xAxis.axisLine,
      axisLabel: { ...base.xAxis.axisLabel, ...objectOrEmpty(xAxis.axisLabel) },
    },
    yAxis: {
      ...yAxis,
      axisLabel: { ...base.yAxis[0].axisLabel, ...objectOrEmpty(yAxis.axisLabel) },
      splitLine: { ...objectOrEmpty(yAxis.splitLine), lineStyle: { color: palette.axisLine, opacity: 0.8 } },
    },
  }
}
