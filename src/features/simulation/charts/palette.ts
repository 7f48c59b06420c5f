import type { ColorTheme } from '@/components/colors/themeTokens'

export interface SimulationChartColors {
  /** The main line. */
  accent: string
  axisLabel: string
  axisLine: string
  splitLine: string
  tooltipSurface: string
  tooltipText: string
  tooltipBorder: string
}

const StandardPalettes: Record<ColorTheme, SimulationChartColors> = {
  light: {
    accent: '#0a0a0a',
    axisLabel: '#8a8a8f',
    axisLine: 'rgba(0,0,0,0.16)',
    splitLine: 'rgba(0,0,0,0.06)',
    tooltipSurface: '#ffffff',
    tooltipText: '#0a0a0a',
    tooltipBorder: 'rgba(0,0,0,0.12)',
  },
  dark: {
    accent: '#f4f4f5',
    axisLabel: '#8a8a8f',
    axisLine: 'rgba(255,255,255,0.14)',
    splitLine: 'rgba(255,255,255,0.06)',
    tooltipSurface: '#18181b',
    tooltipText: '#e6e6ea',
    tooltipBorder: 'rgba(255,255,255,0.14)',
  },
}

const MutedGreys = { axisLabel: '#898991', axisLine: '#89899166', splitLine: '#89899133', tooltipBorder: '#88888855' }

const MutedPalettes: Record<ColorTheme, SimulationChartColors> = {
  light: { ...MutedGreys, accent: '#42424a', tooltipSurface: '#fff', tooltipText: '#222' },
  dark: { ...MutedGreys, accent: '#c9c9d0', tooltipSurface: '#26262a', tooltipText: '#eee' },
}

export function simulationChartPalette(theme: ColorTheme, muted = false): SimulationChartColors {
  return (muted ? MutedPalettes : StandardPalettes)[theme]
}
