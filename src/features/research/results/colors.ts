/** Gains are red and losses green. */
export const ResearchChartColors = {
  equity: '#0a0a0a',
  benchmark: '#5597e6',
  gain: '#e06a82',
  loss: '#5bd0a0',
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

/** A hue from the name's FNV-1a hash, so that a series keeps its colour when others come and go. */
export function seriesNameColor(name: string, index: number): string {
  let hash = 2166136261
  for (const character of name || String(index)) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619)
  return `hsl(${(hash >>> 0) % 360}, 60%, 58%)`
}
