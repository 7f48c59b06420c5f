/*
 * Checks how a stored run and its live counterpart are joined, and when live events may be laid
 * over a turn. The first suite hands record pairs straight to the merge and compares block
 * contents, so wrong order, loss and doubling show up. The second runs its cases once with a plain
 * list of events and once with a live run, and both must agree. Where it uses toBe, the very same
 * object has to come back, not an equal copy.
 */
import { atSecond, numbered } from '@test/support/runEvents'
import { describe, expect, it } from 'vitest'
import type { RunEvent, RunRecord, TimelineBlock } from '@/services/api/records/runs'
import { createLiveRun } from './liveRun'
import { applyRunEventsToTurn, mergeRunRecords, unionByKey, type LiveEvents } from './runMerge'

function aText(message_id: string, seq: number, content: string): TimelineBlock {
  return { id: `text:${message_id}:0`, kind: 'text', message_id, seq, content }
}

function aTool(id: string, seq: number, content: string): TimelineBlock {
  return { id, kind: 'tool', seq, content }
}

function contents(run: RunRecord) {
  return run.timeline?.map(block => block.content)
}

const finalRun: RunRecord = {
  id: 'r',
  status: 'completed',
  message_boundaries: true,
  final_message_id: 'm',
  timeline: [aText('m', 5, 'stored answer')],
}

describe('merging two records of a run', () => {
  const live: RunRecord = {
    status: 'running',
    final_message_id: 'x',
    final_summary: { text: 'live' },
    timeline: [
      aText('k', 1, 'earlier'),
      aTool('b', 2, 'b'),
      aTool('a', 2, 'a'),
      aText('x', 4, 'x'),
      aText('m', 5, 'live answer'),
    ],
  }

  // Equal seqs are ordered by id, so 'a' comes before 'b' although the live list has them the
  // other way round. A final stored run drops the live text of both final messages, 'm' and 'x',
  // and keeps that of 'k' unless its id is stored too. Tools join regardless, the live 'a'
  // replacing 'old'. With inherited_partial the run does not count as final, so even 'm' shows the
  // live content.
  it.each<[string, RunRecord, string[]]>([
    ['final', finalRun, ['earlier', 'a', 'b', 'stored answer']],
    ['final without an answer', { ...finalRun, final_message_id: null }, ['a', 'b', 'stored answer']],
    [
      'final with the earlier text',
      { ...finalRun, timeline: [aText('k', 1, 'stored'), aTool('a', 2, 'old')] },
      ['stored', 'a', 'b'],
    ],
    ['inherited in part', { ...finalRun, inherited_partial: true }, ['earlier', 'a', 'b', 'x', 'live answer']],
  ])('when the stored one is %s', (_, stored, expected) => {
    expect(contents(mergeRunRecords(stored, live))).toEqual(expected)
  })

  it('takes the outcome from a final run, also what it lacks', () => {
    const merged = mergeRunRecords(finalRun, live)
    expect(merged).toMatchObject({ status: 'completed', final_message_id: 'm', process_count: 0 })
    // Spreading the two records alone would keep the live summary, because the stored run has no
    // such field to overwrite it with.
    expect(merged).not.toHaveProperty('final_summary')
  })

  it('keeps a process page that was loaded before', () => {
    const page = { process: [aTool('a', 1, 'a')], process_loaded: true, process_has_more: true, process_cursor: 'next' }
    const reloaded = {
      ...finalRun,
      process_count: 9,
      process_loaded: false,
      process_has_more: false,
      process_cursor: null,
    }
    // The reloaded run brings no process blocks, so its process_loaded false must not hide the
    // page already held. The count is the larger one, max(9, 1) = 9.
    const merged = mergeRunRecords(reloaded, { ...page, process_count: 1, process_loading: true })
    expect(merged).toMatchObject({ ...page, process_count: 9, process_loading: false })
  })

  it('tells items without an id apart by kind and place', () => {
    const stored = JSON.parse('[null, {"code": "a"}, {"kind": "tool", "seq": 7}]')
    const later = [{ code: 'a', isNew: true }, { code: 'a' }]
    // The null is skipped before positions are counted, which gives the keys a:0 and tool:7. The
    // later items get a:0 and a:1, so the first takes its twin's place and the second goes to the
    // end.
    expect(unionByKey(stored, later)).toEqual([later[0], stored[2], later[1]])
  })
})

describe.each<[string, (events: RunEvent[]) => LiveEvents]>([
  ['a list', events => events],
  [
    'a live run',
    events => {
      const live = createLiveRun('r')
      for (const event of events) live.append(event)
      return live
    },
  ],
])('a turn with its events held as %s', (_, hold) => {
  // Without a terminal event these are outdated beside a stored run that has ended, but valid
  // beside a running one.
  const unfinished = [
    { type: 'tool_start', content: 'tool' },
    { type: 'text_delta', message_id: 'm', delta: 'live answer' },
  ]
  const finished = [...unfinished, { type: 'completed' }]
  const running = { run_id: 'r', status: 'running', stage: { code: 'thinking', at: atSecond(5) } }

  function show(run: RunRecord, events: RunEvent[], sessionId = 's', activeRun?: RunRecord): RunRecord {
    const turn = { id: 't', runs: [run] }
    return applyRunEventsToTurn(turn, { r: hold(numbered(...events)) }, { r: 's' }, sessionId, activeRun).runs[0]
  }

  it('shows the live state, and the stored answer once the run is final', () => {
    expect(contents(show(running, unfinished))).toEqual(['tool', 'live answer'])
    expect(contents(show(finalRun, finished))).toEqual(['tool', 'stored answer'])
    // Without message_boundaries the ended run does not count as final, so the folded timeline is
    // shown unmerged.
    expect(contents(show({ ...finalRun, message_boundaries: false }, finished))).toEqual(['tool', 'live answer'])
  })

  it('shows the stored run when the events are none, or those of another session', () => {
    expect(show(running, [])).toBe(running)
    expect(show(running, unfinished, 'other')).toBe(running)
  })

  it.each([finalRun, { id: 'r', status: 'failed', error_code: 'timeout' }])(
    'shows a run as $status that ended after its last live event',
    stored => expect(show(stored, unfinished)).toBe(stored),
  )

  it('lets the active run update a running run, but not one that has ended', () => {
    const active = { id: 'r', status: 'queued', model_id: 'fast', stage: { code: 'queued', at: atSecond(1) } }
    // The active run's fields win except for the stage: second 5 is newer than second 1, so the
    // run keeps its own.
    expect(show(running, [], 's', active)).toMatchObject({ status: 'queued', model_id: 'fast', stage: running.stage })
    expect(show(running, [], 's', { ...active, id: 'other' })).toBe(running)
    expect(show(finalRun, [], 's', active)).toBe(finalRun)
  })
})
