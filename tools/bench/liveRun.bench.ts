/** Does a live run cost the same at its 10,000th event as at its first, and little beside parsing? */
import { createLiveRun, type LiveRun } from '../../src/features/conversation/model/liveRun'
import type { RunEvent, RunRecord } from '../../src/services/api/records/runs'
import { report } from './measure'
import { RUN_ID, sampleFrames } from './sampleRun'

const EVENT_COUNT = 10_000
const EVENTS_PER_STRETCH = 1_000
/** Every event gets a frame of its own. Whatever grows with the run when its record is taken shows most here. */
const SLOW_STREAM = { eventsPerFrame: 1 }
/** 600 events a second on a 60 Hz display: the pace at which the cost of an event begins to matter. */
const FAST_STREAM = { eventsPerFrame: 10 }
const WARM_UP_ROUNDS = 10
const ROUNDS = 60
const GROWTH_LIMIT = 1.5
const PARSE_LIMIT = 3

interface Pace {
  eventsPerFrame: number
}

interface Round {
  parseMs: number[]
  foldMs: number[]
  record: RunRecord
}

function timed<Result>(times: number[], work: () => Result): Result {
  const start = performance.now()
  const result = work()
  times.push(performance.now() - start)
  return result
}

/** The record is taken once a frame, each time on a new base, as if every frame had brought a snapshot. */
function foldStretch(live: LiveRun, events: RunEvent[], { eventsPerFrame }: Pace): RunRecord {
  let record: RunRecord = {}
  events.forEach((event, index) => {
    live.append(event)
    if ((index + 1) % eventsPerFrame !== 0) return
    record = live.reduce({ id: RUN_ID, root_turn_id: 'turn-1', status: 'running', model_id: 'model-1' })
  })
  return record
}

function playRound(frames: string[], pace: Pace): Round {
  const live = createLiveRun(RUN_ID)
  const round: Round = { parseMs: [], foldMs: [], record: {} }
  for (let start = 0; start < frames.length; start += EVENTS_PER_STRETCH) {
    const stretch = frames.slice(start, start + EVENTS_PER_STRETCH)
    const events = timed(round.parseMs, () => stretch.map((frame): RunEvent => JSON.parse(frame).data))
    round.record = timed(round.foldMs, () => foldStretch(live, events, pace))
  }
  return round
}

/** Other processes and the garbage collector only ever add time, so each stretch counts with its fastest round. */
function fastestOf(rounds: number[][]): number[] {
  return rounds[0].map((_, stretch) => Math.min(...rounds.map(times => times[stretch])))
}

function measure(frames: string[], pace: Pace): Round {
  const rounds = Array.from({ length: WARM_UP_ROUNDS + ROUNDS }, () => playRound(frames, pace)).slice(WARM_UP_ROUNDS)
  return {
    foldMs: fastestOf(rounds.map(round => round.foldMs)),
    parseMs: fastestOf(rounds.map(round => round.parseMs)),
    record: rounds[0].record,
  }
}

function sum(times: number[]): number {
  return times.reduce((total, time) => total + time, 0)
}

const frames = sampleFrames(EVENT_COUNT)
const slow = measure(frames, SLOW_STREAM)
const fast = measure(frames, FAST_STREAM)

console.log(`${EVENT_COUNT} events, ${slow.record.timeline?.length} blocks`)
console.log('With the record taken after every event:')
report(
  '  events 9,000 to 10,000 / events 1 to 1,000',
  slow.foldMs[slow.foldMs.length - 1],
  slow.foldMs[0],
  GROWTH_LIMIT,
)
console.log(`With the record taken every ${FAST_STREAM.eventsPerFrame} events:`)
report('  whole fold / JSON.parse of the same frames', sum(fast.foldMs), sum(fast.parseMs), PARSE_LIMIT)
