/** The candidates of a batch as the progress block and the table show them: texts and flags, without their curves. */
import type { ResearchAssetKind, TuningBatch, TuningCandidate } from '@/services/api/records/research'
import { objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { candidateMetric, formatCandidateMetric } from '../../../results/tuning/candidateMetrics'
import { candidateParameterSummary } from '../../../results/tuning/candidateParameters'
import { toneOf, type Tone } from '../../../results/format/colors'
import { isFilled, valueText } from '../../../results/format/looseValues'
import {
  canApplyCandidate,
  candidateId,
  candidateIndex,
  candidateRunPhase,
  isBaselineCandidate,
  tuningRevisions,
  type CandidatePhase,
} from '../../../results/tuning/tuningCandidates'

/**
 * The text is what is shown, while the raw value is kept for sorting. A null value means that
 * there is no figure.
 */
interface MetricCell {
  key: string
  value: number | null
  text: string
  tone: Tone
}

export interface CandidateView {
  id: string
  /** Its place in the batch's own list, which tells apart candidates that have no id yet. */
  position: number
  /** As shown, from 1. */
  number: number
  phase: CandidatePhase
  isBaseline: boolean
  /**
   * Never set for a factor's candidate.
   */
  isBest: boolean
  /** Empty until it has a run of its own. */
  runId: string
  parameters: string
  parameterLines: string
  canApply: boolean
  cells: MetricCell[]
}

/**
 * The key is matched against the cells' keys. One that no cell has leaves all values null, so the
 * views fall back to the order of their numbers.
 */
export interface CandidateOrder {
  key: string
  direction: 'asc' | 'desc'
}

/**
 * The order here is the order of each view's cells. The keys serve three purposes: reading the
 * metric, finding the cell to sort by and, for strategies, naming the batch's objective.
 */
export const MetricColumns: Record<ResearchAssetKind, { key: string; label: string }[]> = {
  factor: [
    { key: 'rank_ic_mean', label: 'RankIC 均值' },
    { key: 'ic_ir', label: 'ICIR' },
    { key: 'total_return', label: '累计收益' },
    { key: 'max_drawdown', label: '最大回撤' },
    { key: 'sharpe', label: '夏普' },
    { key: 'valid_sample_count', label: '有效样本' },
  ],
  strategy: [
    { key: 'total_return', label: '总收益' },
    { key: 'sharpe', label: '夏普' },
    { key: 'max_drawdown', label: '最大回撤' },
  ],
}

/**
 * The first filled id wins, and the candidate's own fields come before those of its nested
 * analysis and run. The candidate's own id is not among them, so it can't be mistaken for a run.
 */
function runIdOf(candidate: UnknownRecord): string {
  const { run_id, analysis_run_id, child_run_id, factor_run_id } = candidate
  const [analysis, run] = [candidate.analysis, candidate.run].map(objectOrEmpty)
  const ids = [run_id, analysis_run_id, child_run_id, factor_run_id, analysis.id, analysis.run_id, run.id]
  return valueText(ids.find(isFilled))
}

function metricCell(kind: ResearchAssetKind, candidate: TuningCandidate, key: string): MetricCell {
  const value = candidateMetric(candidate, key, kind)
  // Tones are given to a factor's return and drawdown alone; the other cells stay neutral, as do
  // all of a strategy's. The drawdown is passed to toneOf with its flag set.
  const isColored = kind === 'factor' && (key === 'total_return' || key === 'max_drawdown')
  const tone = isColored ? toneOf(value, key === 'max_drawdown') : 'neutral'
  return { key, value, text: formatCandidateMetric(kind, key, value), tone }
}

export function candidateViews(kind: ResearchAssetKind, batch: TuningBatch, candidates: TuningCandidate[]) {
  const { source_revision, config_revision } = tuningRevisions(batch)
  // A factor's candidate is applied against the revisions on which its batch was frozen.
  const hasRevisions = kind === 'strategy' || (source_revision !== undefined && config_revision !== undefined)

  // Position and number may differ, so they are kept apart: position looks the candidate up in the
  // batch, while number is for reading and breaks ties in sorting. An empty id never matches as
  // best, even if the batch names no best candidate.
  return candidates.map((candidate, place): CandidateView => {
    const id = candidateId(kind, candidate)
    return {
      id,
      position: candidate._display_index,
      number: candidateIndex(candidate, place) + 1,
      phase: candidateRunPhase(candidate),
      isBaseline: isBaselineCandidate(candidate),
      isBest: kind === 'strategy' && id !== '' && id === valueText(batch.best_candidate_id),
      runId: runIdOf(candidate),
      parameters: candidateParameterSummary(candidate, kind, batch),
      parameterLines: candidateParameterSummary(candidate, kind, batch, true),
      canApply: hasRevisions && canApplyCandidate(kind, batch, candidate),
      cells: MetricColumns[kind].map(({ key }) => metricCell(kind, candidate, key)),
    }
  })
}

/** The batch's own record of the candidate. */
export function recordOf(batch: TuningBatch, { position }: CandidateView): UnknownRecord {
  // The candidates list is preferred whenever it is an array, even an empty one; trials is used
  // only if it isn't. A position outside the list gives an empty record.
  return objectOrEmpty([batch.candidates, batch.trials].find(Array.isArray)?.[position])
}

/** Only a finished candidate's figure counts; the others go last in either direction. */
export function sortedViews(views: CandidateView[], order: CandidateOrder | null): CandidateView[] {
  // Without an order the caller gets the very array it passed in, not a copy.
  if (!order) return views
  // An unfinished candidate sorts as null even if its cell already shows a figure.
  const valueOf = ({ phase, cells }: CandidateView) =>
    phase === 'succeeded' ? (cells.find(({ key }) => key === order.key)?.value ?? null) : null

  // Sorting works in place, so it is done on a copy to leave the caller's views in their order.
  return [...views].sort((a, b) => {
    const [first, second] = [valueOf(a), valueOf(b)]
    // Equal figures, and two missing ones, go by ascending number in both directions. This also
    // settles the case of two nulls before the next line, which expects at most one.
    if (first === second) return a.number - b.number
    // Decided before the direction is looked at, so that reversing can't bring nulls to the top:
    // 0.2, null and 0.5 in descending order become 0.5, 0.2, null.
    if (first === null || second === null) return first === null ? 1 : -1
    return order.direction === 'asc' ? first - second : second - first
  })
}

/** Empty while no candidate has been applied. */
export function appliedText(batch: TuningBatch, views: CandidateView[]): string {
  const apply = objectOrEmpty(batch.apply)
  const id = valueText(apply.candidate_id ?? apply.trial_id)
  const view = views.find(each => each.id === id)
  // An empty id ends the expression at once and is itself the empty answer. Any status but
  // "applied" reads as still being applied. A candidate that isn't among the views is named by its
  // id instead of its number.
  return id && `${apply.status === 'applied' ? '已应用' : '正在应用'}：${view ? `第 ${view.number} 组候选` : id}`
}

/**
 * Looked up among the strategy columns whatever the batch; an objective that isn't there is shown
 * as 总收益.
 */
export function objectiveLabel({ objective }: TuningBatch): string {
  return MetricColumns.strategy.find(({ key }) => key === objective)?.label ?? '总收益'
}
