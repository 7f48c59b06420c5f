import { themeTokens, type ColorTheme } from './themeTokens'

/** Rises (`up`) are red and falls (`down`) are green, as in Chinese markets. */
export interface ChartPalette {
  dataStart: string
  dataMid: string
  dataEnd: string
  accent: string
  series: readonly string[]
  up: string
  upSoft: string
  down: string
  downSoft: string
  drawdown: string
  drawdownSoft: string
  axisLabel: string
  axisLine: string
  zeroLine: string
  tooltipSurface: string
  tooltipBorder: string
  tooltipText: string
  tooltipShadow: string
}

type TokenField = 'axisLabel' | 'axisLine' | 'zeroLine' | 'tooltipSurface' | 'tooltipBorder' | 'tooltipText'

const ChartPaletteBase: Readonly<Record<ColorTheme, Readonly<Omit<ChartPalette, TokenField>>>> = {
  light: {
    dataStart: '#0a0a0a',
    dataMid: '#0a0a0a',
    dataEnd: '#0a0a0a',
    accent: '#0a0a0a',
    series: ['#0a0a0a', '#16a34a', '#e5484d', '#3b5bdb', '#6b7280', '#0d9488'],
    up: '#df667d',
    upSoft: '#f3abb8',
    down: '#42a979',
    downSoft: '#96d9bd',
    drawdown: '#0a0a0a',
    drawdownSoft: '#0a0a0a',
    tooltipShadow: 'rgba(23, 24, 26, 0.10)',
  },
  dark: {
    dataStart: '#f4f4f5',
    dataMid: '#f4f4f5',
    dataEnd: '#f4f4f5',
    accent: '#f4f4f5',
    series: ['#f4f4f5', '#16a34a', '#e5484d', '#8aa0ff', '#a0a0a8', '#5eead4'],
    up: '#ff8fa2',
    upSoft: '#f6bdc7',
    down: '#6dd1a1',
    downSoft: '#a8e4c8',
    drawdown: '#f4f4f5',
    drawdownSoft: '#f4f4f5',
    tooltipShadow: 'rgba(0, 0, 0, 0.28)',
  },
}

/**
 * A gain is red and a loss green, as in Chinese markets. For lines and fills in both themes: they are too pale for text
 * on white, which takes --color-up and --color-down.
 */
export const ChartRed = '#E06A82'
export const ChartGreen = '#5BD0A0'

/** For charts with more series than a palette has colours; the same in both themes. */
export const SeriesColors: readonly string[] = [
  '#5BA9F6',
  '#5BD0A0',
  '#F5D74E',
  '#E06A82',
  '#7C5BD0',
  '#5BD0CB',
  '#F59E5B',
  '#D0915B',
]

/** Builds a new record on every call: keep it for as long as the theme stays. */
export function chartPalette(theme: ColorTheme): ChartPalette {
  const { tooltipShadow, ...dataColors } = ChartPaletteBase[theme]
  const tokens = themeTokens(theme)
  return {
    ...dataColors,
    axisLabel: tokens.mutedForeground,
    axisLine: tokens.border,
    zeroLine: tokens.mutedForeground,
    tooltipSurface: tokens.card,
    tooltipBorder: tokens.border,
    tooltipText: tokens.foreground,
    tooltipShadow,
  }
}
