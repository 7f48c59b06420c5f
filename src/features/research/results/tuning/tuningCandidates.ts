/** A tuning makes one run for each candidate set of parameters, and groups them in a batch. */
import type { ResearchAssetKind, TuningCandidate } from '@/services/api/records/research'
import { isCount, isRecord, listOrEmpty, objectOrEmpty, ownValue, toNumberOrNull } from '@/utils/values'
import { candidateMetric } from './candidateMetrics'
import { firstPresent, valueText } from '../format/looseValues'

const PhaseLabels = {
  waiting: '排队中',
  authorizing: '授权中',
  running: '执行中',
  succeeded: '已完成',
  failed: '失败',
  cancelled: '已停止',
}

export type CandidatePhase = keyof typeof PhaseLabels

/**
 * Folds the spellings of a final status into three phases. isOpenForApplying also takes the values
 * of this table as its definition of finished.
 */
const FinalPhases: Record<string, CandidatePhase> = {
  succeeded: 'succeeded',
  completed: 'succeeded',
  complete: 'succeeded',
  failed: 'failed',
  cancelled: 'cancelled',
  canceled: 'cancelled',
}

/**
 * The order is the priority in which candidateId tries the fields, and it differs by kind.
 */
const IdFields = { factor: ['trial_id', 'run_id', 'id'], strategy: ['id', 'candidate_id', 'run_id'] }
const AbandonedStatuses = ['cancelled', 'canceled', 'cancelling', 'no_valid_candidates']
const ApplyStartedStatuses = ['applying', 'pending', 'applied', 'completed']

export function candidateRunPhase(value: unknown): CandidatePhase {
  const candidate = objectOrEmpty(value)
  const status = valueText(candidate.status).toLowerCase()
  if (status === 'authorizing') return 'authorizing'
  // Any other status, the empty one included, counts as waiting, so an unfamiliar word never makes
  // a candidate look finished.
  if (status !== 'running') return ownValue(FinalPhases, status) ?? 'waiting'
  // The gateway calls a run "running" while it still waits for a worker.
  if (candidate.execution_phase === 'authorizing') return 'authorizing'
  return candidate.execution_phase === 'executing' ? 'running' : 'waiting'
}

export function candidatePhaseLabel(phase: CandidatePhase): string {
  return PhaseLabels[phase]
}

export function candidateIndex(candidate: unknown, fallback = 0): number {
  const sent = firstPresent(objectOrEmpty(candidate), ['index', 'candidate_index', '_display_index'])
  // Texts made only of digits are accepted, so '07' becomes 7. The first present field is final:
  // an index of -1 leads to the fallback even if candidate_index is usable.
  const index = typeof sent === 'string' && /^\d+$/.test(sent) ? Number(sent) : sent
  return isCount(index) ? index : fallback
}

export function candidateId(kind: ResearchAssetKind, value: unknown): string {
  const candidate = objectOrEmpty(value)
  // Falsy ids are passed over: a factor with trial_id 0 and id 'b' gets 'b'.
  return valueText(IdFields[kind].map(field => candidate[field]).find(Boolean))
}

export function isBaselineCandidate(value: unknown): boolean {
  const candidate = objectOrEmpty(value)
  return candidate.baseline === true || candidate.purpose === 'tuning_baseline'
}

/** Copies of the batch's candidates, in the order in which they are shown. */
export function tuningCandidates(kind: ResearchAssetKind, value: unknown): TuningCandidate[] {
  const batch = objectOrEmpty(value)
  // The first real list is taken, so a textual candidates field gives way to trials, but an empty
  // candidates list does not.
  return listOrEmpty([batch.candidates, batch.trials].find(Array.isArray))
    .flatMap((entry, position) => {
      // A factor's entry that names no phase is kept; only one that names a phase other than
      // research is dropped.
      if (!isRecord(entry) || (kind === 'factor' && entry.phase && entry.phase !== 'research')) return []
      // The position is counted in the list as sent, before anything is dropped, and the spread
      // leaves the sent entry unmarked. candidateIndex falls back on this field, so an entry
      // without an index sorts by its position, which also settles ties.
      return [{ ...entry, _display_index: position }]
    })
    .sort((a, b) => candidateIndex(a) - candidateIndex(b) || a._display_index - b._display_index)
}

/** The revisions of the document on which the batch was frozen. */
export function tuningRevisions(value: unknown): { source_revision?: number; config_revision?: number } {
  const batch = objectOrEmpty(value)
  const frozen = objectOrEmpty(firstPresent(batch, ['revisions', 'snapshot', 'frozen']))
  const revisions = ['source_revision', 'config_revision'].map(name => {
    const names = [name, `expected_${name}`]
    // The batch itself is asked before its frozen record, each under the plain and then the
    // expected_ name.
    return [name, toNumberOrNull(firstPresent(batch, names) ?? firstPresent(frozen, names))] as const
  })
  // A revision that is no valid count is left out. A -1 on the batch therefore yields no entry,
  // even if the snapshot holds 4.
  return Object.fromEntries(revisions.filter(([, revision]) => isCount(revision)))
}

function isOpenForApplying(kind: ResearchAssetKind, value: unknown): boolean {
  const batch = objectOrEmpty(value)
  // The length is tested below because every() is true for an empty list, which would open a batch
  // without candidates.
  const phases = tuningCandidates(kind, batch).map(candidateRunPhase)
  return (
    !batch.cancel_requested &&
    !AbandonedStatuses.includes(valueText(batch.status ?? batch.state).toLowerCase()) &&
    !ApplyStartedStatuses.includes(valueText(objectOrEmpty(batch.apply).status)) &&
    phases.length > 0 &&
    phases.every(phase => Object.values(FinalPhases).includes(phase))
  )
}

/**
 * The candidate is judged by the record passed in and is not looked up in the batch. A run_id
 * alone does not suffice as its id, and an objective value of 0 passes because only null is
 * refused.
 */
export function canApplyCandidate(kind: ResearchAssetKind, batch: unknown, value: unknown): boolean {
  const candidate = objectOrEmpty(value)
  return (
    isOpenForApplying(kind, batch) &&
    candidateRunPhase(candidate) === 'succeeded' &&
    Boolean(candidate.id || (kind === 'factor' ? candidate.trial_id : candidate.candidate_id)) &&
    candidateMetric(candidate, kind === 'factor' ? 'rank_ic_mean' : 'objective_value', kind) !== null
  )
}
