import type { Tone } from './format/colors'

export interface MetricCard {
  key: string
  label: string
  help: string
  /** "—" while the run has no such figure. */
  value: string
  tone: Tone
}
