/*
 * Boils a batch and its candidates down to phase counts, one overall state and a title, and writes
 * how long the batch has taken. The candidates are counted first; the counts and the batch's own
 * status then decide whether it is under way, and only if it isn't is an end state chosen. Factor
 * and strategy batches follow different rules: a factor's outcome leans on its candidates, a
 * strategy's on the batch status. Elapsed time is worked out separately from the batch's
 * timestamps.
 */
import type { ResearchAssetKind, TuningCandidate } from '@/services/api/records/research'
import { NO_VALUE } from '@/utils/text'
import type { UnknownRecord } from '@/utils/values'
import { valueText } from '../../../results/format/looseValues'
import { parseServerTime } from '../../../results/format/researchTime'
import { UnfinishedStatuses } from '../../../results/runStatus'
import { candidateRunPhase, type CandidatePhase } from '../../../results/tuning/tuningCandidates'

type PhaseCounts = Record<CandidatePhase | 'total' | 'terminal' | 'percent', number>

export interface BatchSummary {
  counts: PhaseCounts
  /** Still under way. */
  active: boolean
  state: CandidatePhase
  title: string
}

const BusyStatuses = ['queued', 'pending', 'preparing', 'running', 'authorizing', 'validating', 'cancelling']
const SucceededStatuses = ['succeeded', 'completed', 'complete', 'done']
const FailedStatuses = ['failed', 'no_valid_candidates']
const CancelledStatuses = ['cancelled', 'canceled']

const BusyTitles = { running: '组合正在并发计算', authorizing: '等待计算授权', waiting: '候选等待执行' }
const EndTitles = {
  factor: { succeeded: '研究已完成', cancelled: '研究已停止', failed: '研究未能完成' },
  strategy: { succeeded: '调优已完成', cancelled: '已停止', failed: '失败' },
}

/**
 * Terminal is the sum of succeeded, failed and cancelled. With two succeeded, one failed and one
 * running, terminal is 3 of 4 and percent is 75. An empty list gives 0 percent instead of dividing
 * by zero.
 */
function countPhases(candidates: TuningCandidate[]): PhaseCounts {
  const counts = { waiting: 0, authorizing: 0, running: 0, succeeded: 0, failed: 0, cancelled: 0 }
  for (const candidate of candidates) counts[candidateRunPhase(candidate)] += 1
  const total = candidates.length
  const terminal = counts.succeeded + counts.failed + counts.cancelled
  return { ...counts, total, terminal, percent: total ? (terminal / total) * 100 : 0 }
}

/**
 * The check on total keeps an empty batch from counting as done, since 0 equals 0.
 */
const isAllDone = ({ total, terminal }: PhaseCounts) => total > 0 && terminal === total

/**
 * A factor batch stops being under way once all its candidates are terminal, even if its status
 * still says running. For a strategy a final status wins over candidates that still look
 * unfinished, and a status in none of the lists leaves the decision to the candidates.
 */
function isUnderWay(kind: ResearchAssetKind, status: string, candidates: TuningCandidate[], counts: PhaseCounts) {
  if (kind === 'factor') return BusyStatuses.includes(status) && !isAllDone(counts)
  if ([...SucceededStatuses, ...FailedStatuses, ...CancelledStatuses].includes(status)) return false
  return BusyStatuses.includes(status) || candidates.some(each => UnfinishedStatuses.includes(valueText(each.status)))
}

/**
 * Meant for a batch that isn't under way. Cancellation is checked first, so finished candidates
 * can't turn a stopped batch into a success. A factor needs just one success once all are
 * terminal: three succeeded and one failed is still succeeded. Any status that isn't recognised
 * ends as failed.
 */
function endState(kind: ResearchAssetKind, status: string, counts: PhaseCounts) {
  if (CancelledStatuses.includes(status)) return 'cancelled'
  const hasSucceeded =
    kind === 'factor'
      ? !FailedStatuses.includes(status) && isAllDone(counts) && counts.succeeded > 0
      : SucceededStatuses.includes(status)
  return hasSucceeded ? 'succeeded' : 'failed'
}

export function summarize(kind: ResearchAssetKind, batch: UnknownRecord, candidates: TuningCandidate[]): BatchSummary {
  const counts = countPhases(candidates)
  // Lower case, because the status lists are compared exactly.
  const status = valueText(batch.status ?? batch.state).toLowerCase()

  if (isUnderWay(kind, status, candidates, counts)) {
    // One running candidate outweighs any number awaiting authorization. Waiting is also the
    // answer when no candidate is in either phase.
    const state = counts.running ? 'running' : counts.authorizing ? 'authorizing' : 'waiting'
    // Cancelling and validating change the title alone; the state still comes from the counts.
    const title = status === 'cancelling' ? '正在停止调优' : status === 'validating' ? '验证中' : BusyTitles[state]
    return { counts, active: true, state, title }
  }
  const state = endState(kind, status, counts)
  const title = kind === 'strategy' && status === 'no_valid_candidates' ? '无有效结果' : EndTitles[kind][state]
  return { counts, active: false, state, title }
}

/** `now` stands in for the end of a batch that is still under way; null for one that is not. */
export function batchElapsed(batch: UnknownRecord, now: number | null): string {
  const start = parseServerTime(batch.created_at ?? batch.submitted_at)
  const end = parseServerTime(batch.finished_at ?? batch.completed_at) ?? now
  if (start === null || end === null) return NO_VALUE
  // An end before the start counts as 0 instead of a negative time. Below a minute one decimal is
  // kept; from there on fractions are dropped, so 125.7 seconds reads as 2 分 5 秒.
  const seconds = Math.max(0, end - start) / 1000
  return seconds < 60 ? `${seconds.toFixed(1)} 秒` : `${Math.floor(seconds / 60)} 分 ${Math.floor(seconds % 60)} 秒`
}
