import { ChartGreen, ChartRed } from '@/components/colors/chartPalette'

/** The look of the market's K-line chart. Lengths are in px. */
export const KlineStyle = {
  axis: '#8a8a8f',
  volumeNeutral: '#94a3b8',
  average: '#F59E0B',
  baseline: '#71717A',
  intradayLine: '#4C9AFF',
  intradayArea: '#4C9AFF18',
  intradayOpacity: 56 / 255,
  intradayLineWidth: 1.5,
  /** Of the intraday line when no previous close is known. */
  fallbackLineWidth: 2,
  lineWidth: 1,
  indicatorUp: 'rgba(45, 192, 142, 0.7)',
  indicatorDown: 'rgba(249, 40, 85, 0.7)',
  indicatorNeutral: '#76808F',
  fontFamily: 'Helvetica Neue',
  fontSize: 12,
  highLowFontSize: 10,
  barSpace: 10,
  /** The most of a bar's space that is left as a gap. */
  barGapRatio: 0.2,
  /** The share of the chart's height that the indicator panes divide. */
  subPaneFraction: 0.45,
  subPaneMaxHeight: 160,
} as const

export const MovingAverageColors: readonly string[] = ['#FF9600', '#935EBD', '#2196F3', '#E11D74', '#01C5C4']

/** In the mainland's markets a rise is red; elsewhere it is green. */
export function candleColors(market: string): { up: string; down: string } {
  return ['stock', 'etf', 'future'].includes(market)
    ? { up: ChartRed, down: ChartGreen }
    : { up: ChartGreen, down: ChartRed }
}
