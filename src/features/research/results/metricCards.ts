import type { ResearchAssetKind } from '@/services/api/records/research'
import type { Tone } from './colors'
import { factorCards } from './factorCards'
import { objectOrEmpty } from './looseValues'
import type { FactorDrawdownMode } from './runMetrics'
import { strategyCards } from './strategyCards'

export interface MetricCard {
  key: string
  label: string
  help: string
  /** "—" while the run has no such figure. */
  value: string
  tone: Tone
}

/** The headline figures of a run, always the same cards in the same order, so that none jumps as results arrive. */
export function researchMetricCards(
  kind: ResearchAssetKind,
  run: unknown,
  { factorDrawdownMode = 'source' }: { factorDrawdownMode?: FactorDrawdownMode } = {},
): MetricCard[] {
  return kind === 'factor' ? factorCards(objectOrEmpty(run), factorDrawdownMode) : strategyCards(objectOrEmpty(run))
}
