/*
 * Builds the ECharts option for a price pane of candles with a volume pane below, and the model
 * for the text between them. `symbolKlineOption` reads the bars once and derives both from them,
 * so candles, volumes, averages and colours share one index per bar. The model is not part of the
 * option: it is filed in `volumeReadoutModels` under the option object itself. Vertical positions
 * are worked out from the top down, since the readout's line count decides where the volume pane
 * starts.
 */
import { chartPalette } from '@/components/colors/chartPalette'
import type { ColorTheme } from '@/components/colors/themeTokens'
import { ResearchChartColors } from '../../results/format/colors'
import { formatGroupedNumber, withoutTrailingZeros } from '../../results/format/numberText'
import { categoryAxisLabels } from '../axes/axisLabels'
import { labelRoom } from '../axes/labelRoom'
import { sliderStyle } from '../axes/zoomStyle'
import { klineBars, tradePoints } from './klineBars'
import { MovingAverageColors } from './klineStyle'
import { formatWholeVolume, movingAverage, VolumeAveragePeriods, type VolumeReadoutModel } from './volumeReadout'

interface KlineSettings {
  width?: number
  height?: number
  /** Of the readout; the theme's text colour when absent. */
  textColor?: string
  pricePrecision?: number
  theme?: ColorTheme
}

type Pointer = { value: number }

const { rising, falling, flat } = ResearchChartColors
/**
 * The right margin is a minimum; wide volume labels enlarge it for the panes.
 */
const Sides = { left: 12, right: 56 }
const BOTH_PANES = [0, 1]
/**
 * The default width, and also the most that the date labels are laid out for on a wider chart.
 */
const USUAL_WIDTH = 560
const NARROW_BELOW_PX = 360
/** The dates stand under the price pane; the readout begins below them. */
const DATE_ROW_PX = 14

/** What the readout over the chart needs, for each option that `symbolKlineOption` gave. */
export const volumeReadoutModels = new WeakMap<object, VolumeReadoutModel>()

/**
 * From 10,000 on, volumes are written in units of 万 with at most one decimal: 15,000 becomes 1.5万,
 * while 9,999 stays as it is.
 */
function volumeAxisLabel(volume: number): string {
  return Math.abs(volume) >= 10_000 ? `${withoutTrailingZeros((volume / 10_000).toFixed(1))}万` : String(volume)
}

/** The highest tick is a round number of up to twice the highest volume. */
function volumeAxisRoom(volumes: readonly (number | null)[]): number {
  // `Number` turns a null volume into 0, and the leading 0 keeps the maximum finite when there are
  // no bars.
  const highest = Math.max(0, ...volumes.map(Number))
  // A highest volume of 12,345 doubles to 24,690 and rounds up to 30,000, so room is made for
  // "3万".
  return labelRoom([volumeAxisLabel(10_000 * Math.ceil((2 * highest) / 10_000))])
}

function readoutModel(
  bars: ReturnType<typeof klineBars>,
  narrow: boolean,
  top: number,
  color: string,
): VolumeReadoutModel {
  const volumes = bars.map(bar => bar.volume)
  // The style names must match those that `volumeReadout` writes into its markup, such as `ma5`;
  // the colours go by the position of the period, as they do for the lines in the chart.
  const averageStyles = VolumeAveragePeriods.map((period, at) => [`ma${period}`, { color: MovingAverageColors[at] }])
  const rich = {
    heading: { color },
    ...Object.fromEntries(averageStyles),
    volume: { color: bars[bars.length - 1]?.color ?? flat },
  }
  // `volumes`, `averages` and `volumeColors` keep one entry per bar, nulls included, so a single
  // bar index reads them all.
  return {
    volumes,
    averages: VolumeAveragePeriods.map(period => movingAverage(volumes, period)),
    volumeColors: bars.map(bar => bar.color),
    narrow,
    layout: { id: 'symbol-volume-readout', top, ...Sides, textStyle: { color, fontSize: 10, lineHeight: 14, rich } },
  }
}

function axes(days: string[], width: number, pricePrecision: number, theme: ColorTheme) {
  const palette = chartPalette(theme)
  const color = palette.axisLabel
  // The tooltip's colours swapped, so that the crosshair's labels stand out from the axis labels
  // beneath them.
  const pointerLabel = { color: palette.tooltipSurface, backgroundColor: palette.tooltipText, fontSize: 10 }
  const dayAxis = {
    type: 'category',
    data: days,
    boundaryGap: true,
    axisLine: { lineStyle: { color: palette.axisLine } },
    axisTick: { show: false },
  }
  // `scale` frees the axis from having to include zero; otherwise candles at high prices would be
  // squeezed into a thin band.
  const valueAxis = { scale: true, position: 'right', splitLine: { show: false } }

  return {
    xAxis: [
      {
        ...dayAxis,
        // Centred on its candle, the first date would reach out of the chart.
        axisLabel: {
          ...categoryAxisLabels(days.length, Math.min(width - Sides.left - Sides.right, USUAL_WIDTH)),
          color,
          alignMinLabel: 'left',
        },
        axisPointer: { label: { ...pointerLabel, margin: 0 } },
      },
      { ...dayAxis, gridIndex: 1, axisLabel: { show: false }, axisPointer: { label: { show: false } } },
    ],
    yAxis: [
      {
        ...valueAxis,
        axisLabel: { fontSize: 10, color },
        axisPointer: {
          label: { ...pointerLabel, formatter: ({ value }: Pointer) => formatGroupedNumber(value, pricePrecision) },
        },
      },
      {
        ...valueAxis,
        gridIndex: 1,
        splitNumber: 2,
        axisLabel: { fontSize: 10, color, formatter: volumeAxisLabel },
        axisPointer: { label: { ...pointerLabel, formatter: ({ value }: Pointer) => formatWholeVolume(value) } },
      },
    ],
  }
}

/** One symbol's daily candles with the strategy's trades, and under them its volume. */
export function symbolKlineOption(payload: unknown, markers: unknown, settings: KlineSettings = {}) {
  const { width = USUAL_WIDTH, pricePrecision = 2, theme = 'light' } = settings
  // Resolved apart from the other defaults because it depends on the theme chosen there.
  const textColor = settings.textColor ?? chartPalette(theme).tooltipText
  const bars = klineBars(payload)

  const height = Math.max(200, settings.height ?? 320)
  const narrow = width < NARROW_BELOW_PX
  // At a height of 320 and the usual width, the price part ends at 147, the readout starts at 161,
  // and the volume pane starts at 147 + 42 + 6 = 195 and is 109 px high. A narrow chart's third
  // readout line moves that start to 213.
  const priceBottom = Math.round(0.46 * height)
  const readoutHeight = 18 * (narrow ? 3 : 2) + 6
  const volumeTop = priceBottom + readoutHeight + 6
  const model = readoutModel(bars, narrow, priceBottom + DATE_ROW_PX, textColor)
  const sides = { ...Sides, right: Math.max(Sides.right, volumeAxisRoom(model.volumes)) }
  // Grid and axes 0 belong to the price and 1 to the volume. A series without these indexes would
  // land in the price pane.
  const onVolumeAxes = { xAxisIndex: 1, yAxisIndex: 1 }

  // ECharts matches values to dates by position and reads a candle as open, close, low, high, so
  // no series may skip a bar or reorder these four.
  const option = {
    animation: false,
    tooltip: { trigger: 'axis', showContent: false, axisPointer: { type: 'cross' } },
    axisPointer: { link: [{ xAxisIndex: 'all' }] },
    grid: [
      { ...sides, top: 12, height: Math.max(42, priceBottom - 20) },
      { ...sides, top: volumeTop, height: Math.max(24, height - volumeTop - 16) },
    ],
    ...axes(
      bars.map(bar => bar.day),
      width,
      pricePrecision,
      theme,
    ),
    dataZoom: [
      { type: 'inside', xAxisIndex: BOTH_PANES, minSpan: 0, filterMode: 'filter' },
      { type: 'slider', xAxisIndex: BOTH_PANES, bottom: 0, ...sliderStyle(theme) },
    ],
    series: [
      {
        name: '日K',
        type: 'candlestick',
        data: bars.map(bar => [bar.open, bar.close, bar.low, bar.high]),
        itemStyle: { color: rising, color0: falling, borderColor: rising, borderColor0: falling },
        markPoint: { data: tradePoints(bars, markers) },
      },
      {
        name: 'VOL',
        type: 'bar',
        ...onVolumeAxes,
        data: bars.map(bar => ({ value: bar.volume, itemStyle: { color: bar.color } })),
      },
      ...VolumeAveragePeriods.map((period, at) => ({
        name: `MA${period}`,
        type: 'line',
        ...onVolumeAxes,
        data: model.averages[at],
        symbol: 'none',
        connectNulls: false,
        lineStyle: { width: 1, color: MovingAverageColors[at] },
        emphasis: { disabled: true },
      })),
    ],
  }
  // The key is the object's identity: a lookup with a copy of the option finds nothing. The weak
  // map lets the model go together with its option.
  volumeReadoutModels.set(option, model)
  return option
}
