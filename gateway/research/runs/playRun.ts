/** A run's way from the queue through its stages to its settlement, one patch at each beat. */
import type { Fields } from '../../core/body'
import { isoTime } from '../../core/time'
import { backtestMetrics, equityPoint } from '../engine/backtestCurve'
import type { Job } from '../jobs'
import { type Entry, type Frozen, type ResearchState } from '../state'
import { publishFields } from '../streams'
import { booksOf, codeStageOf, failureOf, resultFields, settledFields, stagesOf, type Failure } from './runRecords'

const SIMULATION_BEATS = 8

export interface Progress {
  stage?: string
  percent: number
  stage_timings: Record<string, { started_at: string; finished_at?: string; elapsed_ms?: number }>
}

/** Ends the open stage and, where one is named, begins the next. */
export function movedOn(progress: Progress, stage: string | undefined, percent: number, at: number): Progress {
  const timings = { ...progress.stage_timings }
  if (progress.stage && progress.stage !== stage) {
    // A stage that began at 10:00:00.000 and ends at 10:00:01.500 gets an elapsed_ms of 1500.
    const { started_at } = timings[progress.stage]
    timings[progress.stage] = { started_at, finished_at: isoTime(at), elapsed_ms: at - Date.parse(started_at) }
  }
  // A stage that lasts several beats keeps the start of its first one.
  if (stage) timings[stage] ??= { started_at: isoTime(at) }
  return { stage: stage ?? progress.stage, percent, stage_timings: timings }
}

const progressOf = (run: Entry) => run.value.progress as Progress

function simulate(state: ResearchState, run: Entry, frozen: Frozen, share: number, progress: Progress): void {
  const offset = run.daysDone ?? 0
  // daysDone still held the end of the last beat, which is now the offset. With 250 days, shares
  // of 2/8 and 3/8 give 63 and 94 days, so this beat appends the 31 points from index 63.
  run.daysDone = Math.ceil(booksOf(state, frozen).closes.length * share)
  const books = booksOf(state, frozen, run.daysDone)
  const items = books.closes.slice(offset).map(equityPoint)
  const fields = { progress, metrics: backtestMetrics(books), live_windows: { equity: { total: run.daysDone } } }
  publishFields(run, fields, [{ op: 'append', path: ['equity'], offset, items }])
}

/** Returns the fields with which the run ends, unless it is stopped before. */
function* work(state: ResearchState, run: Entry, frozen: Frozen, failure?: Failure): Generator<void, Fields> {
  publishFields(run, { status: 'running', execution_phase: 'authorizing' })
  yield
  // An append needs a list to add to, so a strategy begins with an empty curve. For a factor this
  // is false, which spreads to nothing.
  const liveCurve = frozen.asset.kind === 'strategy' && { equity: [] }
  publishFields(run, { execution_phase: 'executing', started_at: isoTime(Date.now()), ...liveCurve })

  const beats = stagesOf(frozen).flatMap(stage =>
    Array<string>(stage === 'simulation' ? SIMULATION_BEATS : 1).fill(stage),
  )
  for (const [beat, stage] of beats.entries()) {
    const progress = movedOn(progressOf(run), stage, Math.round((beat / beats.length) * 100), Date.now())
    // Counts from the first beat of the stage: if the simulation begins at beat 4, beats 4 to 11
    // give shares of 1/8 to 8/8.
    const share = (beat - beats.indexOf(stage) + 1) / SIMULATION_BEATS
    if (stage === 'simulation' && !failure) simulate(state, run, frozen, share, progress)
    else publishFields(run, { progress })
    yield
    // Checked after the yield, so the stage that fails is seen for one beat before the run ends.
    if (failure && stage === codeStageOf(frozen)) return { status: 'failed', error: failure }
  }
  return { status: 'succeeded', ...resultFields(state, frozen) }
}

export function* playRun(state: ResearchState, run: Entry, frozen: Frozen, failure = failureOf(frozen)): Job {
  const steps = work(state, run, frozen, failure)
  let ending: Fields = { status: 'cancelled' }
  // The mark is looked at before each step, so a run cancelled in the queue never enters work and
  // has no started_at.
  while (!run.value.cancel_requested) {
    const step = steps.next()
    if (step.done) {
      ending = step.value
      break
    }
    yield
  }

  const now = Date.now()
  // A failed or cancelled run keeps the percentage it had reached.
  const percent = ending.status === 'succeeded' ? 100 : progressOf(run).percent
  publishFields(run, {
    ...ending,
    finished_at: isoTime(now),
    progress: movedOn(progressOf(run), undefined, percent, now),
  })
  // Settlement takes a beat of its own, so the end of the run can be seen before its billing. It
  // depends on whether the run ever started.
  yield
  publishFields(run, settledFields(run.value.started_at !== undefined))
}
