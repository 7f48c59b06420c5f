import { ChartGreen, ChartRed, SeriesColors } from '@/components/colors/chartPalette'
import { listOrEmpty, objectOrEmpty, toNumberOrNull } from '@/utils/values'
import { lastNumber } from '../../results/format/looseValues'
import { areaGradient, barGradient, canvasSafeColor, verticalGradient } from '../theme/colors'
import { factorChartKind, type FactorChartKind, type FactorChartSource } from './factorSource'
import { factorSeriesLabel } from './seriesLabels'

export type FactorSeries = ReturnType<typeof factorSeries>[number]

// Converted here, because the chart host does not reach the colours that a function gives.
const RisingFill = verticalGradient(canvasSafeColor(`${ChartRed}f2`), canvasSafeColor(`${ChartRed}30`))
const FallingFill = verticalGradient(canvasSafeColor(`${ChartGreen}30`), canvasSafeColor(`${ChartGreen}f2`))

function signedBarFill(item: { value?: unknown; data?: unknown }) {
  return (lastNumber(item.value ?? item.data) ?? 0) >= 0 ? RisingFill : FallingFill
}

function seriesName(name: unknown, index: number, key: string): string {
  const isDensity = factorChartKind(key) === 'histogram' && name === 'factor.series.density'
  if (isDensity) return index === 0 ? '样本密度' : '参考密度'
  return factorSeriesLabel(name, index, key)
}

/** Only a sequence has a second axis. Naming an axis that is not there would leave the whole chart blank. */
function axisIndex(given: unknown, index: number, kind: FactorChartKind): number {
  if (kind !== 'ic-sequence') return 0
  const wanted = toNumberOrNull(given)
  return wanted === 0 || wanted === 1 ? wanted : Math.min(index, 1)
}

/** `bandColor` is for the confidence bounds of an autocorrelation. */
export function factorSeries({ key, series }: FactorChartSource, bandColor: string) {
  const kind = factorChartKind(key)

  return series.map(objectOrEmpty).map((given, index) => {
    const isSigned = kind === 'bar' || (kind === 'ic-sequence' && index === 0)
    const isBar = isSigned || kind === 'histogram'
    const isBand = kind === 'autocorr' && index > 0
    const ownColor = SeriesColors[index % SeriesColors.length]
    const color = isBand ? bandColor : isSigned ? ChartRed : ownColor
    const data = listOrEmpty(given.data).map(lastNumber)
    // A line through one point would not be seen.
    const showSymbol = !isBar && !isBand && (kind !== 'line' || data.filter(value => value !== null).length === 1)

    const barLook = {
      itemStyle: { color: isSigned ? signedBarFill : barGradient(ownColor) },
      barWidth: kind === 'histogram' ? '98%' : '60%',
      // Side by side, two bars of full width would each stand half a bin away from their value.
      ...(kind === 'histogram' && { barGap: '-100%' }),
    }
    const lineLook = {
      lineStyle: { width: isBand ? 1 : 2, color, type: isBand ? 'dashed' : 'solid' },
      ...(kind === 'line' && { areaStyle: { color: areaGradient(ownColor) } }),
    }
    return {
      name: seriesName(given.name, index, key),
      type: isBar ? ('bar' as const) : ('line' as const),
      color,
      yAxisIndex: axisIndex(given.yAxisIndex, index, kind),
      data,
      connectNulls: false,
      smooth: kind === 'line',
      showSymbol,
      symbolSize: showSymbol ? 5 : 0,
      ...(isBar ? barLook : lineLook),
    }
  })
}
