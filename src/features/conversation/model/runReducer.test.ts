/*
 * Checks the fold from run events to the record shown, mostly by feeding short event lists to the
 * reducer and comparing the parts of the record that matter. Events get their seq and time from
 * their place in the list, so the third one has seq 3 and happens at second 3 unless it brings its
 * own values; expected ids and durations follow from that. The suites cover the run as a whole,
 * the order and identity of timeline blocks, the state of a single tool call, and the choice of
 * the stage.
 */
import { aStageEvent, atSecond, numbered } from '@test/support/runEvents'
import { describe, expect, it } from 'vitest'
import { GenericFailureMessage, RunErrorMessages } from '@/services/api/runErrorMessages'
import type { RunEvent, RunRecord } from '@/services/api/records/runs'
import { normalizeToolDetail, pickNewerStage, reduceRunEvents } from './runReducer'

function reduce(events: RunEvent[], base?: RunRecord): RunRecord {
  return reduceRunEvents(numbered(...events), 'r', base)
}

/**
 * Gives one short line per block; trimming removes the space that an empty content leaves behind.
 */
function outline(run: RunRecord): string[] | undefined {
  return run.timeline?.map(block => `${block.id} ${block.status} ${block.content}`.trim())
}

const text = (delta: string, fields = {}) => ({ type: 'text_delta', delta, ...fields })
const thinking = (delta: string, fields = {}) => ({ type: 'thinking_delta', delta, ...fields })
const messageStart = (message_id: string) => ({ type: 'assistant_message_start', message_id })
/**
 * The shared call id 'c' lets start, end and operation events meet in one block; a case passes its
 * own tool_call_id where it needs separate ones.
 */
const tool = (type: string, fields = {}) => ({ type: `tool_${type}`, tool_call_id: 'c', ...fields })
const operation = (type: string, fields = {}) => tool(`operation_${type}`, { operation_id: 'o', ...fields })

describe('a run', () => {
  it('is folded onto its base, from start to end', () => {
    // The base supplies model_id, but its stale timeline is replaced by the folded one. The
    // thinking block opens at second 3 and is closed by the text at second 4, hence 1000 ms; the
    // run lasts from second 1 to 5, hence 4000 ms. A delta without content_index gets index 0 in
    // its block id.
    const run = reduce(
      [
        { type: 'started', root_turn_id: 't' },
        messageStart('m'),
        thinking('想'),
        text('答', { content_index: 1 }),
        { type: 'completed', final_message_id: 'm', final_summary: { text: '完', source: 'model' } },
      ],
      { model_id: 'fast', status: 'queued', timeline: [{ id: 'stale', kind: 'text' }] },
    )

    const thought = {
      id: 'thinking:m:0',
      kind: 'thinking',
      seq: 3,
      content: '想',
      status: 'completed',
      message_id: 'm',
      content_index: 0,
      started_at: atSecond(3),
      finished_at: atSecond(4),
      duration_ms: 1000,
    }
    // Strict equality also fails on a field that is present but undefined, so the fold must leave
    // out what it has no value for.
    expect(run).toStrictEqual({
      id: 'r',
      model_id: 'fast',
      root_turn_id: 't',
      status: 'completed',
      stage: { code: 'answering', at: atSecond(4) },
      created_at: atSecond(1),
      finished_at: atSecond(5),
      duration_ms: 4000,
      last_seq: 5,
      timeline: [thought, expect.objectContaining({ id: 'text:m:1', content: '答', status: 'completed' })],
      process: [thought],
      warnings: [],
      message_boundaries: true,
      final_message_id: 'm',
      final_summary: { text: '完', source: 'model' },
      usage: {},
      summary_usage_counted: false,
    })
  })

  it('skips repeated and unnumbered events, and after its end only counts', () => {
    // Seq 0 is not above the starting value 0, undefined is no integer, and the second 2 is a
    // repeat, so the text is made of '1', '2' and '5'. The gap between 2 and 5 does no harm. The
    // late delta raises last_seq to 7 but adds no text.
    const deltas = [0, undefined, 1, 2, 2, 5].map(seq => text(`${seq}`, { seq }))
    const run = reduceRunEvents([...deltas, { type: 'cancelled', seq: 6 }, text('late', { seq: 7 })], 'r')
    expect(outline(run)).toEqual(['text:1 cancelled 125'])
    expect(run).toMatchObject({ status: 'cancelled', last_seq: 7, message_boundaries: false })
  })

  it('keeps the status of its base until an event applies, and never lasts a negative time', () => {
    const base = { status: 'failed', created_at: atSecond(9), finished_at: atSecond(2) }
    // A stage event does not advance last_seq, so the status of the base stands, and a base that
    // has ended takes no new stage. Its finish lies 7 seconds before its creation, which is cut
    // off at 0 ms.
    expect(reduce([aStageEvent('queued', 1)], base)).toMatchObject({ status: 'failed', duration_ms: 0, last_seq: 0 })
    expect(reduce([aStageEvent('queued', 1)], base)).not.toHaveProperty('stage')
    // An unknown type still counts once it is numbered, so the run becomes running. The name is
    // that of an inherited object property, which a lookup in a plain object would find and a Map
    // does not.
    expect(reduce([{ type: 'constructor' }], base).status).toBe('running')
  })

  it.each([
    ['insufficient_balance', RunErrorMessages.insufficient_balance],
    ['never_heard_of', GenericFailureMessage],
    [undefined, GenericFailureMessage],
  ])('that failed with %s shows the catalogue, not the server', (error_code, message) => {
    // The server's own error text must not reach the record. A failure without a code also clears
    // the code stored in the base, since the last case expects undefined instead of 'stored'.
    const run = reduce([{ type: 'failed', error_code, error: 'Traceback …' }], { error_code: 'stored' })
    expect([run.error_code, run.error]).toEqual([error_code, message])
  })

  it.each([
    ['completed', ['uncertain', 'observed', 'completed', 'interrupted', 'completed', 'completed']],
    ['failed', ['uncertain', 'failed', 'failed', 'interrupted', 'failed', 'failed']],
    ['cancelled', ['uncertain', 'cancelled', 'cancelled', 'cancelled', 'cancelled', 'cancelled']],
  ])('that is %s ends whatever still runs', (type, statuses) => {
    // The blocks stand in event order. The started operation has no known outcome, so it ends as
    // uncertain whichever way the run ends. On completion the unreported 'write' is merely
    // observed, while 'read' counts as completed. The compaction lasts from second 4 to 7 and the
    // thinking from 6 to 7; the tools and the task get no duration.
    const run = reduce([
      operation('started', { name: 'bash' }),
      tool('start', { tool_call_id: 'w', name: 'write' }),
      tool('start', { tool_call_id: 'x', name: 'read' }),
      { type: 'compaction_start' },
      { type: 'task_update' },
      thinking('…'),
      { type },
    ])
    expect(run.timeline?.map(block => block.status)).toEqual(statuses)
    expect(run.timeline?.map(block => block.duration_ms)).toEqual([null, null, null, 3000, null, 1000])
    expect(run.timeline?.[0]).toMatchObject({ execution_status: 'uncertain', execution_finished_at: atSecond(7) })
  })

  it('adds the warnings that are not stored yet', () => {
    // Four events add three warnings, because the first would have the id that the base already
    // holds. The code 'x' does not come through: each added warning carries one of the two known
    // codes.
    const run = reduce(
      [
        { type: 'workspace_warning' },
        { type: 'workspace_warning', code: 'x', message: '本轮在工作区根目录产生了未归档文件，请移入任务目录' },
        { type: 'workspace_warning', paths: ['a.csv'] },
        { type: 'workspace_warning', code: 'x', paths: ['a.csv'] },
      ],
      { warnings: [{ id: 'r:workspace-warning:1', code: 'stored' }] },
    )
    expect(run.warnings?.map(warning => warning.code)).toEqual([
      'stored',
      'workspace_unarchived_files',
      'workspace_unarchived_files',
      'workspace_archive_failed',
    ])
  })
})

describe('the timeline', () => {
  // The image is left out before indexes are given, so the thinking block, second in this list,
  // becomes index 0 and the text index 1.
  const finished = [{ kind: 'image' }, { kind: 'thinking', content: 'T' }, { kind: 'text', content: 'A' }]
  const compaction = (type: string, fields = {}) => ({ type: `compaction_${type}`, compaction_id: 'k', ...fields })

  // Inside a message the block id comes from the message, so 'b' joins the closed 'a'; outside one
  // it comes from the first delta's seq, so 'b' opens text:3. Finished blocks go where their
  // message began, ahead of a tool started meanwhile. A tool_end without a call id takes the
  // latest running tool of its name, here seq-2 for 'read', and without a name the latest of any,
  // seq-4. The 'odd' end leaves the compaction open, and the summary 'b' arrives too late to
  // replace 'a'.
  it.each<[string, RunEvent[], string[]]>([
    [
      'appends to a closed block of a message',
      [messageStart('m'), text('a'), thinking('t'), text('b')],
      ['text:m:0 completed ab', 'thinking:m:0 completed t'],
    ],
    [
      'starts a new block where there is no message',
      [text('a'), thinking('t'), text('b')],
      ['text:1 completed a', 'thinking:2 completed t', 'text:3 running b'],
    ],
    [
      'ignores a delta after the end of its message',
      [messageStart('m'), text('a'), { type: 'assistant_message_end' }, text('b')],
      ['text:m:0 completed a'],
    ],
    [
      'puts the finished blocks where the message began',
      [
        messageStart('m'),
        text('a'),
        tool('start'),
        thinking('t'),
        { type: 'assistant_message_end', blocks: finished },
        tool('end'),
      ],
      ['thinking:m:0 completed T', 'text:m:1 completed A', 'tool:c completed'],
    ],
    [
      'keeps the tools when a message without an id ends',
      [tool('start'), text('a'), { type: 'assistant_message_end', blocks: [{ kind: 'text', content: 'A' }] }],
      ['tool:c running', 'text:r:3:0 completed A'],
    ],
    [
      'ends the latest running tool of a name, or of any name',
      [
        ...['read', 'read', 'ls', 'find'].map(name => ({ type: 'tool_start', name })),
        { type: 'tool_end', name: 'read' },
        { type: 'tool_end' },
      ],
      ['tool:seq-1 running', 'tool:seq-2 completed', 'tool:seq-3 running', 'tool:seq-4 completed'],
    ],
    ['ignores tool events without their ids', [tool('operation_started'), { type: 'tool_update' }], []],
    [
      'never copies what was fetched',
      [tool('start', { name: 'mirt_web_fetch', content: 'https://a.cn' }), tool('end', { content: 'page' })],
      ['tool:c completed'],
    ],
    [
      'keeps one block for a task',
      [
        { type: 'task_update', task: { id: 'k' } },
        { type: 'task_update', task_id: 'k', status: 'succeeded' },
      ],
      ['task:k succeeded'],
    ],
    [
      'ends a compaction once, and only with a known status',
      [
        compaction('end', { status: 'failed' }),
        compaction('update', { message: 'a' }),
        compaction('end', { status: 'odd' }),
        compaction('end', { status: 'completed' }),
        compaction('update', { summary: 'b' }),
      ],
      ['compaction:k completed a'],
    ],
  ])('%s', (_, events, expected) => {
    const run = reduce(events)
    expect(outline(run)).toEqual(expected)
    // The process list has to hold the same blocks in the same order as the timeline, without
    // texts, tasks and images.
    expect(run.process).toEqual(run.timeline?.filter(block => ['thinking', 'tool', 'compaction'].includes(block.kind)))
  })

  it('dates finished blocks from the first delta, and shows each image', () => {
    const run = reduce([
      text('a', { message_id: 'm' }),
      {
        type: 'assistant_message_end',
        message_id: 'm',
        stop_reason: 'stop',
        blocks: [{ kind: 'text', content: 'A', content_index: 4 }],
      },
      tool('images', { images: [{ content_index: 2 }, null] }),
    ])
    // The finished block has index 4 while the delta was filed under 0, yet it keeps seq 1 and the
    // start at second 1. An image without a content_index, even a null entry, is named after its
    // place in the list.
    expect(run.timeline).toMatchObject([
      { id: 'text:m:4', seq: 1, started_at: atSecond(1), duration_ms: 1000, stop_reason: 'stop' },
      { id: 'image:c:2', seq: 3, image: { content_index: 2 }, tool_call_id: 'c' },
      { id: 'image:c:1', image: {} },
    ])
  })
})

describe('a tool call', () => {
  // Each case follows a tool_start at second 1, so an operation finished at second 3 gives 2000
  // ms. A tool_end does not finish a call whose operation is still executing. An error wins in
  // either order, although execution_status still says executed. The event type outranks its
  // fields: an uncertain operation stays uncertain despite success true.
  it.each<[string, RunEvent[], object]>([
    ['without a report', [tool('end')], { status: 'observed', duration_ms: null }],
    ['with an error', [tool('end', { is_error: true, error: 'no' })], { status: 'failed', content: 'no' }],
    [
      'ended before its operation',
      [operation('started'), tool('end')],
      { status: 'running', execution_status: 'executing' },
    ],
    [
      'carried out',
      [operation('started', { fingerprint: null }), operation('finished', { success: true })],
      {
        status: 'completed',
        execution_status: 'executed',
        fingerprint: null,
        started_at: atSecond(1),
        duration_ms: 2000,
      },
    ],
    [
      'carried out, then an error',
      [operation('finished', { success: true }), tool('end', { is_error: true })],
      { status: 'failed' },
    ],
    [
      'an error, then carried out',
      [tool('end', { is_error: true }), operation('finished', { success: true })],
      { status: 'failed', execution_status: 'executed' },
    ],
    [
      'refused',
      [operation('finished', { success: false, error_code: 'denied' })],
      { status: 'failed', detail: { error: 'denied' } },
    ],
    ['without an outcome', [operation('finished')], { status: 'uncertain', execution_status: 'uncertain' }],
    ['called uncertain', [operation('uncertain', { success: true })], { status: 'uncertain' }],
    ['updated after its end', [tool('end'), tool('update', { name: 'late' })], { name: 'write' }],
  ])('%s', (_, events, expected) => {
    expect(reduce([tool('start', { name: 'write' }), ...events]).timeline).toMatchObject([expected])
  })

  // Without this, a retried operation would show the error of its previous attempt while running.
  it('forgets the outcome of an operation that starts again', () => {
    const run = reduce([operation('finished', { success: false, error: 'busy' }), operation('started')])
    expect(Object.keys(run.timeline?.[0] ?? {}).filter(name => /finished|error|success/.test(name))).toEqual([])
  })

  // Each row holds the new detail, the earlier one and the result. A value of the wrong type or
  // range is ignored, so path 7 is dropped and -1 leaves the earlier 9 in place. An unknown kind
  // becomes generic, and truncated stays true once set. A fetch loses its url, output and path,
  // and an unlisted error turns into fetch_failed; null leaves the earlier detail as it was.
  it.each([
    [
      { output: 'b', exitCode: 0, path: 7 },
      { kind: 'command', command: 'ls', output: 'a' },
      { kind: 'command', command: 'ls', output: 'b', exitCode: 0 },
    ],
    [{ kind: 'odd', truncated: false }, { truncated: true }, { kind: 'generic', truncated: true }],
    [
      {
        kind: 'fetch',
        host: 'a.cn',
        url: 'https://a.cn/?key=1',
        output: 'page',
        error: 'ECONNRESET',
        content_chars: -1,
      },
      { kind: 'generic', path: 'p', title: '标题', content_chars: 9 },
      { kind: 'fetch', host: 'a.cn', title: '标题', content_chars: 9, error: 'fetch_failed' },
    ],
    [null, { kind: 'fetch', error: 'empty_content' }, { kind: 'fetch', error: 'empty_content' }],
  ] as const)('lays the detail %j over the earlier one', (detail, previous, expected) => {
    expect(normalizeToolDetail(detail, previous)).toStrictEqual(expected)
  })
})

describe('the stage', () => {
  const question = (type: string, id: string, status?: string) => ({
    type: `user_input_${type}`,
    user_input: { id, status },
  })

  // Time decides, not arrival: thinking at second 9 holds against text at second 2, and on a tie
  // the announced stage wins, as summarizing does at second 1. When 'read' ends, the stage falls
  // back to 'ls', which still runs. A pending question keeps the run waiting although another was
  // delivered, and an answer dated before its request is ignored. An answered question leaves no
  // stage, a delivered one waits for the model. Announcements after the end have no effect.
  it.each<[string | undefined, RunEvent[]]>([
    ['starting_pi', [{ type: 'started' }]],
    ['waiting_model', [{ type: 'started', pi_reused: true }]],
    ['finalizing', [{ type: 'stats_unavailable', phase: 'final' }]],
    ['compacting', [{ type: 'compaction_start' }]],
    ['tool:ls', [{ type: 'tool_start', name: 'ls' }, tool('start', { name: 'read' }), tool('end')]],
    ['answering', [text('a'), aStageEvent('queued', 0)]],
    ['summarizing', [text('a'), aStageEvent('summarizing', 1)]],
    ['thinking', [thinking('a', { at: atSecond(9) }), text('b')]],
    ['thinking', [thinking('a'), { type: 'completed' }, aStageEvent('summarizing', 9)]],
    ['waiting_user_input', [question('requested', 'a')]],
    ['waiting_user_input', [question('requested', 'a', 'pending'), question('delivered', 'b', 'answered')]],
    ['waiting_user_input', [question('requested', 'a'), { ...question('answered', 'a', 'answered'), at: atSecond(0) }]],
    [undefined, [question('requested', 'a', 'pending'), question('answered', 'a', 'answered')]],
    ['waiting_model', [question('requested', 'a', 'pending'), question('delivered', 'a', 'answered')]],
  ])('is %s (case %#)', (code, events) => {
    expect(reduce(events).stage?.code).toBe(code)
  })

  it('of the base counts like any other', () => {
    const base = { stage: { code: 'waiting_user_input', at: atSecond(5) } }
    expect(reduce([text('a')], base).stage).toEqual(base.stage)
    // The answer at second 6 is newer than the wait at second 5 and removes it, so no stage is
    // left to show.
    expect(reduce([{ ...question('answered', 'a'), at: atSecond(6) }], base)).not.toHaveProperty('stage')
  })

  // 'soon' cannot be read as a time, so it loses from either side, and an empty code is no stage
  // at all. With nothing to compete against, the untimed stage is returned as it is.
  it('with a time wins over one without', () => {
    const [timed, untimed] = [
      { code: 'a', at: atSecond(1) },
      { code: 'b', at: 'soon' },
    ]
    expect([
      pickNewerStage(timed, untimed),
      pickNewerStage(untimed, timed),
      pickNewerStage(timed, { code: '' }),
    ]).toEqual([timed, timed, timed])
    expect(pickNewerStage(null, untimed)).toBe(untimed)
  })
})
