import type { ColorTheme } from '@/components/colors/themeTokens'
import { KlineStyle } from '@/features/research/charts/kline/klineStyle'
import type { Market, MarketBar, MarketPeriod } from '@/services/api/records/market'

export const CHART_FONT = `${KlineStyle.fontFamily}, Arial, sans-serif`

export type VolumeMode = 'volume' | 'turnover'

export interface MarketChartInput {
  bars: readonly MarketBar[]
  period: MarketPeriod
  market: Market
  /** What the volume pane shows. */
  volume: VolumeMode
  width: number
  height: number
  theme: ColorTheme
  /** The user's font size, by which the chart host enlarges every label. */
  fontScale: number
  contractMultiplier?: number
  /** For a future the previous settlement. */
  previousClose: number | null
}

export const ChartColors = {
  light: { line: 'rgba(0,0,0,0.16)', text: '#0a0a0a', grid: 'rgba(0,0,0,0.06)', crosshair: 'rgba(0,0,0,0.12)' },
  dark: {
    line: 'rgba(255,255,255,0.14)',
    text: '#e6e6ea',
    grid: 'rgba(255,255,255,0.06)',
    crosshair: 'rgba(255,255,255,0.14)',
  },
}
