/** A tuning: one run for each candidate, two at a time. */
import type { Fields } from '../../core/body'
import { isoTime } from '../../core/time'
import type { Area } from '../area'
import type { Job } from '../jobs'
import { KindWords } from '../kinds'
import { playRun } from '../runs/playRun'
import { CREDITS_PER_RUN, failureOf } from '../runs/runRecords'
import { addPastRun, addQueuedRun, billOf, requestCancel } from '../runs/runs'
import { type Entry, type Frozen, type ResearchState } from '../state'
import { publishFields } from '../streams'
import { candidateIdOf, candidateInputs, candidateRow, plannedFailure, scoreOf } from './candidates'

const PARALLEL_RUNS = 2
/** Candidates go faster than single runs, or a batch would be dull to watch. */
const STEPS_PER_BEAT = 2
const PAST_RUN_MS = 15_000

/**
 * Runs are found by the `tuning_id` that `linkTo` gave them; the batch itself holds just their
 * rows.
 */
export function candidateRuns(state: ResearchState, batch: Entry): Entry[] {
  return [...state.entries.values()].filter(run => run.value.tuning_id === batch.id)
}

/**
 * `fields` is spread last and may replace what the head sets. The frozen input stays with the
 * batch as its baseline.
 */
function addBatch(state: ResearchState, frozen: Frozen, at: number, fields: Fields): Entry {
  const { asset } = frozen
  const words = KindWords[asset.kind]
  const head = {
    [words.ownerField]: asset.id,
    title: `${asset.title} · 参数调优`,
    market: asset.market,
    objective: asset.kind === 'factor' ? 'rank_ic_mean' : 'sharpe',
    source_revision: asset.sourceRevision,
    config_revision: asset.configRevision,
    attempt_id: 'attempt-1',
    created_at: isoTime(at),
  }
  return state.add(asset.userId, words.tuning, { ...head, ...fields }, frozen)
}

function linkTo(batch: Entry, index: number): Fields {
  return { tuning_id: batch.id, purpose: index === 0 ? 'tuning_baseline' : 'tuning_candidate' }
}

/**
 * The highest score wins. `filter` makes a new array, so sorting leaves the order of `runs` alone,
 * and as the sort is stable, a tie goes to the earlier candidate, the baseline first of all.
 */
function outcomeOf(runs: Entry[]): Fields {
  const [best] = runs.filter(run => scoreOf(run) !== undefined).sort((a, b) => scoreOf(b)! - scoreOf(a)!)
  if (!best) return { status: 'no_valid_candidates' }
  return {
    status: 'succeeded',
    [best.kind === 'factor_analysis' ? 'best_trial_id' : 'best_candidate_id']: candidateIdOf(best),
  }
}

/** Sends only the rows that have changed. */
function publishCandidates(batch: Entry, runs: Entry[]): void {
  // Rows are compared by position, so `runs` must keep the order in which `startTuning` listed
  // them. Publishing applies the ops to the held rows too, which makes them the base for the next
  // comparison.
  const held = batch.value.candidates as Fields[]
  const key = batch.kind === 'factor_tuning' ? 'trial_id' : 'id'
  const updates = runs.map(candidateRow).flatMap((row, index) => {
    // Compared as JSON because rows hold nested objects that are built anew each time. A field
    // that appears later, such as the score of a run that has just succeeded, differs from the
    // held undefined and is sent.
    const changed = Object.keys(row).filter(name => JSON.stringify(row[name]) !== JSON.stringify(held[index][name]))
    const ops = changed.map(name => ({ op: 'set' as const, path: [name], value: row[name] }))
    return ops.length ? [{ id: row[key], ops }] : []
  })
  if (updates.length)
    publishFields(batch, {}, [{ op: 'keyed', path: ['candidates'], key, updates, inserts: [], remove: [] }])
}

/**
 * Makes one charge for the whole batch, with a child for each run that has a bill. The index is
 * taken before unbilled runs drop out: if runs 0, 1 and 3 have bills, the children keep those
 * indexes. Each child counts as one billed minute whatever its runtime.
 */
function chargeBatch({ charge }: Area, batch: Entry, runs: Entry[]): void {
  const children = runs.flatMap((run, candidate_index) => {
    const bill = billOf(run)
    return bill ? [{ ...bill, candidate_index, state: 'settled' }] : []
  })
  if (!children.length) return
  charge(batch.userId, {
    kind: batch.kind === 'factor_tuning' ? 'factor_parameter_tuning' : 'strategy_parameter_tuning',
    category: children[0].category,
    amount: (children.length * CREDITS_PER_RUN).toFixed(4),
    runtime_ms: children.reduce((total, child) => total + (child.runtime_ms ?? 0), 0),
    billed_minutes: children.length,
    child_count: children.length,
    completed_child_count: children.length,
    children,
  })
}

/**
 * Each `yield` ends a beat. `open` holds the unfinished jobs in candidate order, and the first two
 * advance; when one is removed, the next moves up into its place.
 */
function* playTuning(area: Area, batch: Entry, runs: Entry[], inputs: Frozen[]): Job {
  const open = runs.map((run, index) => playRun(area.state, run, inputs[index], plannedFailure(index)))
  // A cancel can arrive before the first beat; the batch then never shows as running.
  if (!batch.value.cancel_requested) publishFields(batch, { status: 'running' })

  while (open.length) {
    const isStopping = batch.value.cancel_requested === true
    if (isStopping) runs.forEach(requestCancel)
    // While stopping, all open jobs advance, so that those still waiting for a turn can end as
    // well. `slice` copies the list, which keeps the `splice` below from making the loop skip a
    // job.
    for (const job of open.slice(0, isStopping ? open.length : PARALLEL_RUNS)) {
      const steps = Array.from({ length: STEPS_PER_BEAT }, () => {
        // A job that ends on the first step is asked once more; a finished generator just answers
        // done again.
        const step = job.next()
        publishCandidates(batch, runs)
        return step
      })
      if (steps.some(step => step.done)) open.splice(open.indexOf(job), 1)
    }
    yield
  }

  // A cancel outweighs the scores, even if some candidates have succeeded.
  const outcome = batch.value.cancel_requested ? { status: 'cancelled' } : outcomeOf(runs)
  publishFields(batch, { ...outcome, finished_at: isoTime(Date.now()), terminal: true })
  // Charged after a cancel too, for the runs that have a bill.
  chargeBatch(area, batch, runs)
}

export function startTuning(area: Area, baseline: Frozen): Entry {
  const batch = addBatch(area.state, baseline, Date.now(), { status: 'queued', terminal: false })
  const inputs = candidateInputs(baseline)
  const runs = inputs.map((input, index) => addQueuedRun(area.state, input, linkTo(batch, index)))
  // Set before the job starts, since `publishCandidates` compares against these rows from the
  // first step.
  batch.value.candidates = runs.map(candidateRow)
  area.jobs.start(batch.id, playTuning(area, batch, runs, inputs))
  return batch
}

/** A successful tuning that began at `at`. Its candidates come into being when it is first read. */
export function addPastTuning(state: ResearchState, baseline: Frozen, at: number, fields: Fields = {}): Entry {
  const inputs = candidateInputs(baseline)
  // Runs are dated in pairs: 0 and 1 start at `at`, 2 and 3 come 15 seconds later, 4 and 5 after
  // 30. For six inputs `startOf(6)` gives 45 seconds, when the last pair is over, and so serves as
  // the finish.
  const startOf = (index: number) => at + Math.floor(index / PARALLEL_RUNS) * PAST_RUN_MS
  const ending = { status: 'succeeded', finished_at: isoTime(startOf(inputs.length)), terminal: true }
  const batch = addBatch(state, baseline, at, { ...ending, ...fields })
  // The planned failure goes before any that the input itself would cause.
  batch.pendingResults = () => {
    const runs = inputs.map((input, index) =>
      addPastRun(state, input, startOf(index), linkTo(batch, index), plannedFailure(index) ?? failureOf(input)),
    )
    return { candidates: runs.map(candidateRow), ...outcomeOf(runs) }
  }
  return batch
}
