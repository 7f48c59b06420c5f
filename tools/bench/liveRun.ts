/** `npm run bench`: does a live run cost the same at its 10,000th event as at its first, and little beside parsing? */
import { createLiveRun, type LiveRun } from '../../src/features/conversation/model/liveRun'
import type { RunEvent, RunRecord } from '../../src/services/api/records/runs'
import { RUN_ID, sampleFrames } from './sampleRun'

const EVENT_COUNT = 10_000
const EVENTS_PER_STRETCH = 1_000
/** A fast stream of 600 events a second on a 60 Hz display. */
const EVENTS_PER_FRAME = 10
const WARM_UP_ROUNDS = 10
const ROUNDS = 60
const GROWTH_LIMIT = 1.5
const PARSE_LIMIT = 3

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
function foldStretch(live: LiveRun, events: RunEvent[]): RunRecord {
  let record: RunRecord = {}
  events.forEach((event, index) => {
    live.append(event)
    if ((index + 1) % EVENTS_PER_FRAME !== 0) return
    record = live.reduce({ id: RUN_ID, root_turn_id: 'turn-1', status: 'running', model_id: 'model-1' })
  })
  return record
}

function playRound(frames: string[]): Round {
  const live = createLiveRun(RUN_ID)
  const round: Round = { parseMs: [], foldMs: [], record: {} }
  for (let start = 0; start < frames.length; start += EVENTS_PER_STRETCH) {
    const stretch = frames.slice(start, start + EVENTS_PER_STRETCH)
    const events = timed(round.parseMs, () => stretch.map((frame): RunEvent => JSON.parse(frame).data))
    round.record = timed(round.foldMs, () => foldStretch(live, events))
  }
  return round
}

/** Other processes and the garbage collector only ever add time, so each stretch counts with its fastest round. */
function fastestOf(rounds: number[][]): number[] {
  return rounds[0].map((_, stretch) => Math.min(...rounds.map(times => times[stretch])))
}

function sum(times: number[]): number {
  return times.reduce((total, time) => total + time, 0)
}

function report(name: string, ms: number, referenceMs: number, limit: number): void {
  const ratio = ms / referenceMs
  const verdict = ratio <= limit ? 'ok' : 'TOO SLOW'
  console.log(
    `${name}: ${ratio.toFixed(2)} (${ms.toFixed(2)} ms / ${referenceMs.toFixed(2)} ms; at most ${limit}) ${verdict}`,
  )
  if (ratio > limit) process.exitCode = 1
}

const frames = sampleFrames(EVENT_COUNT)
const rounds = Array.from({ length: WARM_UP_ROUNDS + ROUNDS }, () => playRound(frames)).slice(WARM_UP_ROUNDS)
const foldMs = fastestOf(rounds.map(round => round.foldMs))
const parseMs = fastestOf(rounds.map(round => round.parseMs))

console.log(
  `${EVENT_COUNT} events, ${rounds[0].record.timeline?.length} blocks, the record taken every ${EVENTS_PER_FRAME} events`,
)
report('events 9,000 to 10,000 / events 1 to 1,000', foldMs[foldMs.length - 1], foldMs[0], GROWTH_LIMIT)
report('whole fold / JSON.parse of the same frames', sum(foldMs), sum(parseMs), PARSE_LIMIT)
