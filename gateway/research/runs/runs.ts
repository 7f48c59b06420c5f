import type { BillingEntry } from '../../../src/services/api/records/billing'
import type { Fields } from '../../core/body'
import { isoTime } from '../../core/time'
import type { Area } from '../area'
import type { Job } from '../jobs'
import { KindWords } from '../kinds'
import { type Entry, type Frozen, type ResearchState } from '../state'
import { publishFields, publishReset } from '../streams'
import { movedOn, playRun, type Progress } from './playRun'
import {
  codeStageOf,
  CREDITS_PER_RUN,
  failureOf,
  PEAK_RSS_BYTES,
  queuedFields,
  resultFields,
  settledFields,
  stagesOf,
} from './runRecords'

const PAST_STAGE_MS = 1400

export function hasEnded({ value }: Entry): boolean {
  return ['succeeded', 'failed', 'cancelled', 'no_valid_candidates'].includes(String(value.status))
}

/** None for a run that was stopped before it began. */
export function billOf({ id, kind, value }: Entry): BillingEntry | undefined {
  if (value.started_at === undefined) return undefined
  return {
    category: kind === 'factor_analysis' ? 'factor_backtest' : 'strategy_backtest',
    amount: CREDITS_PER_RUN.toFixed(4),
    runtime_ms: Date.parse(String(value.finished_at)) - Date.parse(String(value.started_at)),
    billed_minutes: 1,
    peak_rss_bytes: PEAK_RSS_BYTES,
    run_id: id,
  }
}

function* playAndCharge({ state, charge }: Area, run: Entry, frozen: Frozen): Job {
  yield* playRun(state, run, frozen)
  const bill = billOf(run)
  const metrics = run.value.status === 'succeeded' ? (run.value.metrics as Record<string, number>) : {}
  if (bill) charge(run.userId, bill, { totalReturn: metrics.total_return })
}

export function addQueuedRun(state: ResearchState, frozen: Frozen, fields: Fields = {}, at = Date.now()): Entry {
  const { userId, kind } = frozen.asset
  const run = state.add(userId, KindWords[kind].run, { ...queuedFields(state, frozen, at), ...fields }, frozen)
  run.daysDone = 0
  return run
}

export function startRun(area: Area, frozen: Frozen): Entry {
  const run = addQueuedRun(area.state, frozen)
  area.jobs.start(run.id, playAndCharge(area, run, frozen))
  return run
}

/** Begins the run anew under the same id, as the gateway does when a worker is lost. */
export function retryRun(area: Area, run: Entry): void {
  const { frozen, value } = run
  if (!frozen) throw new Error(`${run.id} has no frozen input`)
  run.daysDone = 0
  publishReset(run, queuedFields(area.state, frozen, Date.parse(String(value.created_at)), Number(value.attempt) + 1))
  area.jobs.start(run.id, playAndCharge(area, run, frozen))
}

/** For a run or a tuning. Its job notices at the next beat. */
export function requestCancel(entry: Entry): void {
  if (!hasEnded(entry)) publishFields(entry, { cancel_requested: true, status: 'cancelling' })
}

/** A run that began at `at` and has long been paid for. Nothing is computed until it is read. */
export function addPastRun(
  state: ResearchState,
  frozen: Frozen,
  at: number,
  fields: Fields = {},
  failure = failureOf(frozen),
): Entry {
  const all = stagesOf(frozen)
  const stages = failure ? all.slice(0, all.indexOf(codeStageOf(frozen)) + 1) : all
  const percent = Math.round((stages.length / all.length) * 100)
  const progress = [...stages, undefined].reduce<Progress>(
    (before, stage, index) => movedOn(before, stage, percent, at + index * PAST_STAGE_MS),
    { percent, stage_timings: {} },
  )
  const ending = failure ? { status: 'failed', error: failure } : { status: 'succeeded' }
  const times = { started_at: isoTime(at), finished_at: isoTime(at + stages.length * PAST_STAGE_MS) }

  const run = addQueuedRun(state, frozen, { ...ending, ...times, progress, ...settledFields(true), ...fields }, at)
  if (!failure) {
    run.daysDone = Infinity
    run.pendingResults = () => resultFields(state, frozen)
  }
  return run
}
