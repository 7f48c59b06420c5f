/*
 * Checks that folding a run's events one at a time gives the same record as reducing the whole
 * list afresh. The first test feeds seeded random events and bases to a live run and compares it
 * with `reduceRunEvents` at irregular points. Inputs and results are deeply frozen there, so a
 * fold that writes into something already handed out throws. The other two tests pin down what the
 * comparison cannot show: which stage events are taken, and which objects are reused between
 * results.
 */
import { aStageEvent, atSecond, numbered, someStats } from '@test/support/runEvents'
import { afterEach, expect, it, vi } from 'vitest'
import type { RunEvent, RunRecord } from '@/services/api/records/runs'
import { createLiveRun } from './liveRun'
import { reduceRunEvents } from './runReducer'

type Pick = <Choice>(...choices: Choice[]) => Choice

function seededPick(seed: number): Pick {
  let state = seed
  return (...choices) => {
    // `Math.imul` keeps the low 32 bits and `>>> 0` makes them unsigned, so `state / 2 ** 32`
    // stays below 1 and the index below `choices.length`. A state of 2 ** 31 with three choices
    // gives 0.5 * 3 = 1.5, hence index 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return choices[Math.floor((state / 2 ** 32) * choices.length)]
  }
}

/** Any later write into a frozen value throws, so a fold that edits its inputs or an earlier result fails. */
function frozen<Value>(value: Value): Value {
  if (typeof value === 'object' && value !== null && !Object.isFrozen(value)) {
    // Freezing before descending lets the `isFrozen` check end the recursion on shared or circular
    // values.
    Object.values(Object.freeze(value)).forEach(frozen)
  }
  return value
}

/** Few ids and times that jump back and forth, so that events keep running into each other. */
function randomEvent(pick: Pick, seq: number): RunEvent {
  // 'soon' cannot be parsed as a date, which exercises the paths for events without a readable
  // time.
  const at = pick(atSecond(seq), atSecond(seq), atSecond(seq - 3), atSecond(seq + 3), 'soon')
  // The two shifts make old ids return: at seq 20 the choice is between `m2` (20 >> 3) and `m1`
  // (20 >> 4), which seq 8 to 15 could already use.
  const message = { message_id: pick(undefined, `m${seq >> 3}`, `m${seq >> 4}`), content_index: pick(undefined, 1) }
  const call = {
    tool_call_id: pick(undefined, 'a', 'b'),
    name: pick(undefined, 'read', 'bash'),
    is_error: pick(undefined, true, false),
  }
  // Arguments are evaluated before the call, so the inner picks advance the state even for
  // candidates that are not chosen. Adding or removing one changes the sequence of every seed.
  const event = pick<RunEvent>(
    { type: 'stage', stage: { code: pick('queued', 'waiting_user_input', ''), at } },
    { type: 'stage', stage: { code: 'summarizing', at } },
    { type: pick('text_delta', 'thinking_delta'), ...message, delta: `${seq}` },
    { type: pick('text_delta', 'assistant_message_start'), ...message, delta: `${seq}` },
    {
      type: 'assistant_message_end',
      ...message,
      blocks: pick(undefined, [], [{ kind: pick('text', 'thinking'), content: 'whole' }]),
    },
    {
      type: pick('tool_start', 'tool_update', 'tool_end', 'tool_images'),
      ...call,
      detail: { output: `${seq}` },
      images: [{}],
    },
    { type: `tool_operation_${pick('started', 'finished', 'uncertain')}`, ...call, operation_id: 'o' },
    {
      type: pick('compaction_start', 'compaction_update', 'compaction_end'),
      compaction_id: pick('a', 'b'),
      status: 'completed',
    },
    {
      type: `user_input_${pick('requested', 'answered', 'delivered')}`,
      user_input: { id: 'q', status: pick(undefined, 'pending', 'answered') },
    },
    {
      type: pick('session_stats', 'stats_unavailable'),
      phase: pick('baseline', 'update', 'final'),
      stats: someStats(seq),
    },
    { type: 'usage', usage: { input: seq, output: 1, cacheRead: 0, cacheWrite: pick(0, 0, undefined) } },
    { type: pick('started', 'task_update', 'workspace_warning', 'unknown'), task_id: 'k', root_turn_id: `t${seq}` },
    {
      type: seq > 30 ? pick('completed', 'failed', 'cancelled') : 'unknown',
      summary_usage: { input: 1, output: 1, cacheRead: 0, cacheWrite: 0 },
    },
  )
  // One time in four the seq falls back by two, so numbers may repeat or run backwards.
  return event.type === 'stage' ? event : { ...event, at, seq: pick(seq, seq, seq, seq - 2) }
}

function randomBase(pick: Pick, second: number): RunRecord {
  return {
    status: pick(undefined, 'running', 'failed'),
    stage: pick(undefined, {
      code: pick('thinking', 'waiting_user_input'),
      at: pick(atSecond(second), atSecond(0), 'soon'),
    }),
    created_at: pick(undefined, atSecond(0)),
    context: pick(undefined, { limit: 100 }, { source: 'pi_rpc' }),
    warnings: pick(undefined, [{ id: `r:workspace-warning:${second}`, code: 'stored' }]),
    summary_usage_counted: pick(true, false),
  }
}

afterEach(() => vi.useRealTimers())

it('equals a reduction from the first event, whatever the events and bases, and never edits a result', () => {
  // A stage entered without a readable time is stamped with the current clock. The live fold and
  // the fresh reduction do that at different moments, so they agree only while `Date` stands
  // still.
  vi.useFakeTimers({ now: Date.parse(atSecond(20)), toFake: ['Date'] })

  for (let seed = 1; seed <= 300; seed++) {
    const pick = seededPick(seed)
    const live = createLiveRun('r')
    for (let seq = 1; seq <= 50; seq++) {
      live.append(frozen(randomEvent(pick, seq)))
      // Skipping about half the reductions lets several events pile up between two results.
      if (pick(true, false)) continue

      const base = frozen(randomBase(pick, seq))
      // Freezing the result makes a later append that edits it throw. `toStrictEqual` also tells a
      // missing field from one holding undefined.
      expect(frozen(live.reduce(base)), `seed ${seed}, event ${seq}`).toStrictEqual(
        reduceRunEvents(live.events, 'r', base),
      )
    }
  }
})

it('holds the newest stage event only, and none after the end', () => {
  const live = createLiveRun('r')
  const [started, completed] = numbered({ type: 'started' }, { type: 'completed' })

  const taken = [aStageEvent('queued', 5), started, aStageEvent('older', 4), aStageEvent('summarizing', 5)].map(
    live.append,
  )
  // Second 4 is older than the held second 5 and is refused, while a tie at second 5 goes to the
  // newcomer.
  expect(taken).toEqual([true, true, false, true])
  expect(live.hasEnded).toBe(false)

  expect([completed, aStageEvent('late', 9)].map(live.append)).toEqual([true, false])
  // The newer stage event stands where it arrived, after `started`, and not in the place of the
  // one it displaced.
  expect(live.events).toEqual([started, aStageEvent('summarizing', 5), completed])
  expect(live.hasEnded).toBe(true)
})

it('hands out the same objects for what did not change, also on a new base', () => {
  const live = createLiveRun('r')
  const [tool, first, second] = numbered(
    { type: 'tool_start' },
    { type: 'text_delta', delta: 'a' },
    { type: 'text_delta', delta: 'b' },
  )
  live.append(tool)
  live.append(first)
  const before = live.reduce({ status: 'running' })
  expect(live.reduce({ status: 'running' }).timeline).toBe(before.timeline)

  live.append(second)
  const after = live.reduce({ status: 'running' })
  expect(after.timeline?.[0]).toBe(before.timeline?.[0])
  expect(after.process).toBe(before.process)
  // The second delta extends the text in the new result only; the earlier result still reads 'a'.
  expect([before.timeline?.[1].content, after.timeline?.[1].content]).toEqual(['a', 'ab'])
})
