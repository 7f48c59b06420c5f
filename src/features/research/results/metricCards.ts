import type { ResearchAssetKind } from '@/services/api/records/research'
import { objectOrEmpty } from '@/utils/values'
import { factorCards } from './factor/factorCards'
import type { MetricCard } from './metricCard'
import type { FactorDrawdownMode } from './runMetrics'
import { strategyCards } from './strategyCards'

/** The headline figures of a run, always the same cards in the same order, so that none jumps as results arrive. */
export function researchMetricCards(
  kind: ResearchAssetKind,
  run: unknown,
  { factorDrawdownMode = 'source' }: { factorDrawdownMode?: FactorDrawdownMode } = {},
): MetricCard[] {
  return kind === 'factor' ? factorCards(objectOrEmpty(run), factorDrawdownMode) : strategyCards(objectOrEmpty(run))
}
