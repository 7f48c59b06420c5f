/*
 * Checks how a turn's blocks, process page, steering messages and questions become the run views
 * that the conversation shows. The local viewOf wraps a partial run in a turn, builds the activity
 * and returns the first view. Some tests pass that view on to partialTextOf, missingReplyNote or
 * stopNote, so these are tested on real views and not on hand-made ones. actionGroupSummary and
 * runStageLabel are called directly. Where no `translate` is given, the expected texts are
 * simplified Chinese.
 */
import { describe, expect, it } from 'vitest'
import { aMessage, aRequest, aRun, aText, aTool, aTurn, anImage } from '@test/support/turns'
import type { RunRecord, TimelineBlock } from '@/services/api/records/runs'
import type { TurnRecord, UserInputRequest } from '@/services/api/records/sessions'
import { actionGroupSummary } from './groupSummary'
import { buildRunActivity } from './runActivity'
import { missingReplyNote, partialTextOf, stopNote } from './runOutcome'
import { runStageLabel } from './stageLabels'

const thought: TimelineBlock = { id: 'thinking', kind: 'thinking', status: 'completed' }
const compaction = (status: string): TimelineBlock => ({ id: 'compaction', kind: 'compaction', status })
/**
 * Numbers blocks from 1 so that steering messages can be placed among them by event_seq. The
 * spread comes last, so a block that brings its own seq keeps it.
 */
const numbered = (...blocks: TimelineBlock[]) => blocks.map((block, index) => ({ seq: index + 1, ...block }))
/**
 * No process page is passed, so the blocks can come only from the run's own timeline and from the
 * requests.
 */
const viewOf = (run: RunRecord, turn: Partial<TurnRecord> = {}, requests: UserInputRequest[] = []) =>
  buildRunActivity(aTurn(aRun(run), turn), undefined, requests)[0]

describe('entries', () => {
  // The blocks get seq 1 to 5. The message with event_seq 4 lands between write (4) and bash (5)
  // and splits their group, and the one without a number closes the entries. 9 is greater than the
  // seq of all steps and the run is over, so 'late' goes to finalSteering.
  it('groups neighbouring actions, and places steering messages where they came', () => {
    const timeline = numbered(thought, aTool('read'), aText('remark'), aTool('write'), aTool('bash'))
    const steer = (id: string, event_seq?: number) => aMessage(id, { delivery_mode: 'steer', event_seq })
    const view = viewOf({ timeline }, { messages: [steer('unplaced'), steer('between', 4), steer('late', 9)] })
    expect(view.entries.map(entry => entry.kind)).toEqual([
      'actions',
      'text',
      'actions',
      'steering',
      'actions',
      'steering',
    ])
    expect(view.finalSteering.map(message => message.id)).toEqual(['late'])
  })

  // Both blocks have seq 3 and the text is listed first, so only content_index (0 for the thought,
  // 1 for the text) can put them in order.
  it('puts the thought of a stored message before its text', () => {
    const shared = { seq: 3, message_id: 'm1' }
    const timeline = [aText('text', { ...shared, content_index: 1 }), { ...thought, ...shared, content_index: 0 }]
    expect(viewOf({ timeline }).entries.map(entry => entry.kind)).toEqual(['actions', 'text'])
  })

  // 'made' and 'again' share call c1, so the second is dropped as a repeat. 'seen' belongs to c2,
  // a read call; buildRunActivity names such an image after its tool, which is how it is told from
  // a delivered picture and stays in the process after the run.
  it('shows a picture once: in the process while live, below it afterwards; a snapshot stays inside', () => {
    const made = { tool_call_id: 'c1' }
    const read = { tool_call_id: 'c2' }
    const timeline = numbered(
      anImage('made', made),
      anImage('again', made),
      aTool('read', 'completed', {}, read),
      anImage('seen', read),
    )
    // Returns a pair: ids of the images among the entries, then ids of those delivered below.
    const images = (run: RunRecord) => {
      const view = viewOf({ ...run, timeline })
      return [
        view.entries.flatMap(e => (e.kind === 'image' ? e.block.id : [])),
        view.deliveredImages.map(block => block.id),
      ]
    }
    expect(images({ status: 'running' })).toEqual([['made', 'seen'], []])
    expect(images({})).toEqual([['seen'], ['made']])
  })

  // The page is used because the run is not live and has not loaded its own process. With
  // final_message_id known, the answer is split off and one entry is left. With no runs in the
  // turn, the run is made up from the segment and nothing marks the answer, so both blocks stay.
  it('reads a finished run from its process page, without the answer', () => {
    const timeline = numbered(aTool('read'), aText('answer', { message_id: 'm1' }))
    const page = { root_turn_id: 't1', has_more: false, segments: [{ run_id: 'r1', timeline }] }
    const turn = aTurn(aRun({ final_message_id: 'm1' }))
    expect(buildRunActivity(turn, page)[0].entries).toHaveLength(1)
    expect(buildRunActivity({ ...turn, runs: [] }, page)[0].entries).toHaveLength(2)
  })
})

describe('questions', () => {
  // The run has no block for the question, so withRequest adds one; its id, user-input:u1, shows
  // up in the group's id. A pending request means waiting, an answer not yet delivered means
  // resuming, and a consumed one means neither, which is when stopNote may speak of the
  // suspension.
  it('keeps a suspended run live until its answer has arrived', () => {
    const after = (fields: Partial<UserInputRequest>) => viewOf({ status: 'suspended' }, {}, [aRequest(fields)])
    expect(after({})).toMatchObject({ live: true, stage: 'waiting_user_input', stageOnly: true })
    expect(after({}).entries[0].id).toBe('action-group:r1:user-input:u1')
    expect(after({ status: 'answered' })).toMatchObject({ live: true, stage: 'user_input_resuming' })
    expect(stopNote(after({ status: 'answered', delivery_state: 'consumed' }))).toBe('运行已挂起')
  })

  // No requests are passed, so the pending block is all there is to go by. As r2 follows, r1 is
  // not the last run: it does not count as waiting, and its block is rewritten as answered.
  it("counts an earlier run's question as answered", () => {
    const asking = aRun({
      status: 'suspended',
      timeline: [aTool('ask', 'running', { kind: 'user_input', status: 'pending' })],
    })
    const [view] = buildRunActivity(aTurn(asking, { runs: [asking, aRun({ id: 'r2' })] }))
    expect(view).toMatchObject({ live: false, entries: [{ summary: { text: '已确认意向' } }] })
  })
})

// The stage gets its own line only if the entries do not show it already: a queued run while it
// has no entries, waiting_model unless a group of actions comes last, compacting unless a
// compaction block is running, summarizing regardless. 'thinking' is not among the codes that get
// one.
it.each<[string, TimelineBlock[], boolean]>([
  ['queued', [], true],
  ['queued', [thought], false],
  ['waiting_model', [aText('remark')], true],
  ['waiting_model', [thought], false],
  ['compacting', [thought], true],
  ['compacting', [compaction('running')], false],
  ['summarizing', [thought], true],
  ['thinking', [], false],
])('stage line in "%s" (%#)', (code, timeline, isShown) => {
  expect(viewOf({ status: 'running', stage: { code }, timeline }).stageOnly).toBe(isShown)
})

// The first four rows are past work and the rows with `live` pick a current step. In these, the
// command is trimmed and the path cut to its file name. The last row has `translate` choose the
// third form, English.
it.each<[TimelineBlock[], Parameters<typeof actionGroupSummary>[1], string]>([
  [[aTool('read'), aTool('read'), aTool('bash', 'cancelled')], {}, '读取了文件、命令操作 · 已取消'],
  [[aTool('mirt_web_fetch', 'completed', { kind: 'fetch', error: 'unavailable' })], {}, '网页读取'],
  [[thought], {}, '已思考'],
  [[compaction('cancelled')], {}, '上下文压缩已取消'],
  [[aTool('bash', 'running', { command: ' ls ' }), thought], { live: true }, '正在运行 ls'],
  [[aTool('bash', 'cancelled')], { live: true }, '已取消运行命令'],
  [[aTool('read', 'cancelled')], { live: true }, '文件读取 · 已取消'],
  [[aTool('read', 'completed', { path: 'notes/a.md' })], { live: true }, '已读取 a.md'],
  [[aTool('read')], { live: true, waitingModel: true }, '等待模型'],
  [[aTool('read'), aTool('edit')], { translate: (...forms) => forms[2] }, 'Read file, Edited file'],
])('sums a group up (%#)', (blocks, options, text) => expect(actionGroupSummary(blocks, options).text).toBe(text))

// Text blocks of a failed run are joined without a separator. A process_count alone, with no
// blocks loaded, is enough for the note to point to the process, and a delivered picture counts as
// a reply, so there is no note.
it('tells what a run without an answer has left', () => {
  expect(partialTextOf(viewOf({ status: 'failed', timeline: [aText('a'), aText('b')] }))).toBe('ab')
  expect(missingReplyNote(viewOf({}))).toBe('模型未生成最终回复。')
  expect(missingReplyNote(viewOf({ process_count: 2 }))).toContain('展开执行过程')
  expect(missingReplyNote(viewOf({ timeline: [anImage('i')] }))).toBe('')
})

it('moves the text of a starting session on once a second', () => {
  // Covers both ends of the clamp: -0.5 floors to -1 and is raised to 0, while 60 is lowered to
  // the last label, index 3. 1.9 still belongs to second 1.
  const texts = [-0.5, 1.9, 2, 60].map(seconds => runStageLabel('starting_pi', seconds))
  expect(texts).toEqual(['正在启动会话', '正在准备本轮消息', '正在加载用户记忆', '正在处理会话'])
})
