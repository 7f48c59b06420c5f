import { ChartGreen, ChartRed } from '@/components/colors/chartPalette'

export const ResearchChartColors = {
  equity: '#0a0a0a',
  benchmark: '#5597e6',
  gain: ChartRed,
  loss: ChartGreen,
  rising: '#ef6b87',
  falling: '#36bf92',
  flat: '#8a8a8f',
} as const

export type Tone = 'positive' | 'negative' | 'neutral'

/** A drawdown is a loss whichever sign it is sent with. */
export function toneOf(value: number | null, isDrawdown = false): Tone {
  if (value === null || value === 0) return 'neutral'
  return isDrawdown || value < 0 ? 'negative' : 'positive'
}

const MIN_HUE_GAP = 30
/** Close to the golden angle, so that repeated steps spread over the whole circle. */
const HUE_STEP = 137

/** FNV-1a. */
function hueOfName(name: string): number {
  let hash = 2166136261
  for (const character of name) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619)
  return (hash >>> 0) % 360
}

/**
 * Each series gets the hue of its name, unless an earlier one looks too much like it. Names that count up hash to
 * only two hues in turn.
 */
export function seriesNameColors(names: string[]): string[] {
  // At this gap the hues that are taken cannot cover the circle, so the search ends.
  const gap = Math.min(MIN_HUE_GAP, Math.floor(180 / names.length))
  const taken: number[] = []
  const isTaken = (hue: number) => taken.some(other => 180 - Math.abs(Math.abs(hue - other) - 180) < gap)
  return names.map((name, index) => {
    let hue = hueOfName(name || String(index))
    while (isTaken(hue)) hue = (hue + HUE_STEP) % 360
    taken.push(hue)
    return `hsl(${hue}, 60%, 58%)`
  })
}
