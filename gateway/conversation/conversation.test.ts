/*
 * Drives the gateway through its real HTTP and WebSocket interfaces, and uses the controls on
 * `gateway` to seed histories, script runs and look at the outcome. `send` builds each HTTP
 * request; `api` insists on a 200 and hands back the parsed body, while `statusOf` is for calls
 * that may be refused. Runs play in the background, so a test either waits with `whenIdle()`
 * before it looks, or pauses, steps or holds the run to catch a state in the middle.
 */
import { once } from 'node:events'
import { inflateSync } from 'node:zlib'
import { sessionFor, useGateway } from '@test/support/gateway'
import { describe, expect, it, vi } from 'vitest'
import WebSocket from 'ws'
import type { SessionRecord } from '@/services/api/records/sessions'
import { API_PREFIX } from '../core/routes'
import type { EventFrame } from '../realtime'
import { ask, end, say, started } from './script'

const gateway = useGateway()
let requestCount = 0

/**
 * `call` is written like "GET sessions?limit=30" and cut at the space, so a path with a space of
 * its own would lose its tail.
 */
function send(call: string, body?: object, userId = 1001) {
  const [method, path] = call.split(' ')
  const headers = {
    'Content-Type': 'application/json',
    'zentrafol-auth': '2',
    Authorization: sessionFor(gateway, userId).accessToken,
    uid: String(userId),
  }
  return fetch(gateway.url + API_PREFIX + path, { method, headers, body: body && JSON.stringify(body) })
}

const statusOf = async (call: string, body?: object, userId?: number) => (await send(call, body, userId)).status

async function api(call: string, body?: object) {
  const response = await send(call, body)
  expect(response.status, call).toBe(200)
  return response.json()
}

/**
 * The fields come last and can override the fresh id. An undefined value vanishes in
 * `JSON.stringify`, which is how a test leaves a field out of the request.
 */
const withRequestId = (fields: object) => ({ request_id: `mobile-${++requestCount}`, ...fields })
const aMessage = (text: string, fields = {}) => withRequestId({ text, model_id: 'glm-test', ...fields })

/**
 * Returns once the run can't go on by itself. That need not be its end: it may also be paused,
 * held or waiting for an answer.
 */
async function start(text: string) {
  const { session, submission } = await api('POST sessions/start', aMessage(text))
  await gateway.conversation.whenIdle()
  return { id: session.id as string, runId: submission.run_id as string }
}

/** The frames of one subscription, as they arrive. */
async function subscribe(channel: string, position = {}): Promise<EventFrame[]> {
  const { ticket } = await api('POST mobile/realtime-ticket')
  const address = `ws://127.0.0.1:${gateway.port}${API_PREFIX}mobile/ws`
  // The one-time ticket travels as a second WebSocket subprotocol beside the protocol's name, so
  // the socket needs no auth header.
  const socket = new WebSocket(address, ['mirt-mobile-v2', `mirt-ticket.${ticket}`])
  // The server speaks first. That message is awaited before subscribing and stays out of `frames`,
  // whose listener is added afterwards.
  await once(socket, 'message')
  const frames: EventFrame[] = []
  socket.on('message', text => frames.push(JSON.parse(String(text))))
  socket.send(JSON.stringify({ type: 'subscribe', channel, ...position, requestId: 'next-1' }))
  await vi.waitFor(() => expect(frames).not.toEqual([]))
  // The array goes on filling after the return, so a caller can wait for later frames in it.
  return frames
}

describe('sessions', () => {
  it('pages through the list without a gap, also when a listed session is deleted meanwhile', async () => {
    const all = gateway.conversation.sessions().map(session => session.id)
    const first = await api('GET sessions?limit=30')
    // Index 29 is the last session of the first page, right where the next page begins. Paging by
    // a plain offset would now skip one session. `all` was read before the deletion and the first
    // page still lists the deleted one, so the two pages together must equal it.
    await api(`DELETE sessions/${first.sessions[29].id}`)
    const second = await api(`GET sessions?limit=30&cursor=${first.next_cursor}`)

    expect([...first.sessions, ...second.sessions].map((session: SessionRecord) => session.id)).toEqual(all)
    expect([first.has_more, second.has_more, first.pinned_sessions.length]).toEqual([true, false, 2])
  })

  it('searches contents, and keeps users apart', async () => {
    const id = gateway.conversation.seedSession({ title: '随手记', turns: ['碳酸锂 LC2507 的仓单'] })
    // The query is in lower case and matches the message, not the title.
    expect((await api('GET sessions?q=lc2507')).sessions).toMatchObject([{ id }])
    // A session of another user answers like one that doesn't exist, for reading and for writing.
    expect(await statusOf(`GET sessions/${id}`, undefined, 1002)).toBe(404)
    expect(await statusOf(`POST sessions/${id}/messages`, aMessage('你好'), 1002)).toBe(404)
  })

  it('marks a session read without moving it', async () => {
    const id = gateway.conversation.seedSession({ turns: ['一'], unread: true, ageMs: 5000 })
    const before = gateway.conversation.snapshot(id).session
    // The client claims to have read up to 7, but a single run has completed, so the stored
    // position becomes 1.
    const { activity } = await api(`POST sessions/${id}/read`, { completion_seq: 7 })
    expect([before.activity?.read_completion_seq, activity.read_completion_seq]).toEqual([0, 1])
    // The list is sorted by the latest change, so a new `updated_at` would move the session to the
    // top.
    expect(gateway.conversation.snapshot(id).session.updated_at).toBe(before.updated_at)
  })

  it('pages turns backwards, and refuses the cursor once an edit has made a new path', async () => {
    const texts = Array.from({ length: 23 }, (_, index) => `第${index + 1}问`)
    const id = gateway.conversation.seedSession({ turns: texts })
    // Of 23 turns the newest page takes 4 to 23, which leaves 1 to 3 for the cursor.
    const newest = await api(`GET sessions/${id}/turns?limit=20`)
    const olderCall = `GET sessions/${id}/turns?limit=20&before=${newest.next_cursor}`
    const older = await api(olderCall)
    expect(older).toMatchObject({ turns: [{ ordinal: 1 }, { ordinal: 2 }, { ordinal: 3 }], has_more: false })

    // Editing the second question drops it and the 21 turns after it. The old cursor belongs to
    // the path before the edit, so using it again is a conflict and not an empty page.
    await api(`POST sessions/${id}/messages/${older.turns[1].messages[0].id}/resend`, aMessage('换个问法'))
    expect(gateway.conversation.messages(id)).toEqual(['第1问', '换个问法'])
    expect(await statusOf(olderCall)).toBe(409)
  })

  it('forks through a turn, once for each request id', async () => {
    const id = gateway.conversation.seedSession({ turns: ['一', '二', '三'] })
    const body = withRequestId({ action: 'fork', through_turn_id: gateway.conversation.turns(id)[1].id })
    const reply = await api(`POST sessions/${id}/operations`, body)
    await gateway.conversation.whenIdle()
    // The repeated body carries the same request id and must get the first reply again, not a
    // second fork.
    expect(await api(`POST sessions/${id}/operations`, body)).toEqual(reply)

    // A fork is itself a run; its second event names the session it created.
    const [, result, last] = gateway.conversation.runEvents(reply.run_id)
    expect(last.type).toBe('completed')
    expect(gateway.conversation.messages(String(result.target_session_id))).toEqual(['一', '二'])
  })
})

describe('messages', () => {
  it('acts once for a request id, and forgets one that it refused', async () => {
    const body = aMessage('比较两只ETF')
    // The refused attempt uses the same request id as the valid one below. Had the refusal been
    // remembered, the corrected message could not start.
    expect(await statusOf('POST sessions/start', { ...body, model_id: 'unknown' })).toBe(422)
    const first = await api('POST sessions/start', body)
    await gateway.conversation.whenIdle()

    expect(await api('POST sessions/start', body)).toEqual(first)
    expect(gateway.conversation.effects(body.request_id)).toHaveLength(1)
  })

  it('reports a futures backtest, which has no benchmark', async () => {
    const { runId } = await start('写一个期货策略并回测')
    const answer = JSON.stringify(gateway.conversation.runEvents(runId))
    expect(answer).toContain('累计收益')
    // JSON writes a bare NaN as null, so this catches one that was formatted into a text.
    expect(answer).not.toContain('NaN')
  })

  // Each row spoils one field of an otherwise valid message, so the 422 can be put down to that
  // field.
  it.each([
    ['nothing to say', { text: ' ' }],
    ['no request id', { request_id: undefined }],
    ['a path out of the workspace', { workspace_references: [{ kind: 'file', path: '../a' }] }],
    ['21 references', { asset_references: Array(21).fill({ kind: 'factor', id: 'f' }) }],
  ])('refuses a message with %s', async (_case, fields) => {
    expect(await statusOf('POST sessions/start', aMessage('你好', fields))).toBe(422)
  })

  it('steers the live run, queues behind it, and holds the queue after a stop until it is resumed', async () => {
    // Held before its last event, the run stays live however fast it plays, so there is something
    // to queue behind and to steer.
    const release = gateway.conversation.holdBeforeEnd()
    const { id, runId } = await start('一')
    await api(`POST sessions/${id}/messages`, aMessage('二', { delivery_mode: 'queue' }))
    await api(`POST sessions/${id}/messages`, aMessage('三', { delivery_mode: 'queue' }))
    await api(`POST sessions/${id}/messages`, aMessage('只看沪市', { delivery_mode: 'steer' }))
    // The steering message joins the first turn as its second message and records how many
    // numbered events the run had sent by then.
    const steering = { run_id: runId, delivery_mode: 'steer', event_seq: gateway.conversation.runEvents(runId).length }
    expect(gateway.conversation.turns(id)[0].messages[1]).toMatchObject(steering)

    // The stop comes before the release, so the run ends by the abort and not by its own last
    // event.
    await api(`POST sessions/${id}/abort`)
    release()
    expect(gateway.conversation.snapshot(id)).toMatchObject({ active_run: null, queue: { paused: true } })

    await api(`POST sessions/${id}/queue/resume`)
    await gateway.conversation.whenIdle()
    // The steering text was sent last but stands second, because it belongs to the first turn; the
    // queued messages follow in the order they were sent.
    expect(gateway.conversation.messages(id)).toEqual(['一', '只看沪市', '二', '三'])
  })

  it('keeps the partial text of a failed run, and succeeds on a retry', async () => {
    const { id } = await start('这次会失败')
    const [{ messages, runs }] = gateway.conversation.turns(id)
    expect(runs[0]).toMatchObject({ status: 'failed', error_code: 'model_rate_limited', timeline: [{ kind: 'text' }] })

    await api(`POST sessions/${id}/messages/${messages[0].id}/retry`, aMessage('这次会失败'))
    await gateway.conversation.whenIdle()
    // `toMatchObject` compares array lengths too, so the retry must have taken the failed run's
    // place, without adding a turn or a second run.
    expect(gateway.conversation.turns(id)).toMatchObject([{ runs: [{ status: 'completed' }] }])
  })
})

describe('questions', () => {
  const anAnswer = (option: string, version = 1) =>
    withRequestId({ version, answers: { market: { selected_option_ids: [option], custom_text: null } } })

  async function startAsking() {
    // The run stops at the question, which lets `start` return while it is still waiting. After an
    // answer it says its line and ends "completed", as the script has no terminal event.
    gateway.conversation.scriptNextRun([started(), ask(), say('好的')])
    const { id } = await start('帮我看看')
    const { user_inputs } = await api(`GET sessions/${id}`)
    return { id, inputId: user_inputs.requests[0].id as string }
  }

  it('takes one valid answer, and stays blocked until the run has it', async () => {
    const { id, inputId } = await startAsking()
    const call = `POST sessions/${id}/user-inputs/${inputId}/answer`
    // While paused, the run can't pick up an answer, which keeps "answered" and "delivered" apart
    // long enough to see both.
    gateway.conversation.pause()
    // An unknown option is invalid, a wrong version is a conflict. Neither uses up the question,
    // so the valid answer after them is still accepted.
    expect([await statusOf(call, anAnswer('nasdaq')), await statusOf(call, anAnswer('all', 2))]).toEqual([422, 409])
    expect((await api(call, anAnswer('all'))).request).toMatchObject({ id: inputId, version: 1, status: 'answered' })
    expect(await statusOf(call, anAnswer('hs300'))).toBe(409)
    expect(gateway.conversation.snapshot(id).user_inputs?.blocked).toBe(true)

    gateway.conversation.step()
    const delivered = { blocked: false, requests: [{ delivery_state: 'consumed' }] }
    expect(gateway.conversation.snapshot(id).user_inputs).toMatchObject(delivered)
  })

  it('cancels the question with its run', async () => {
    const { id, inputId } = await startAsking()
    // A stop that names the wrong version of the question is refused and leaves the run waiting,
    // so the second call still has something to cancel.
    expect(await statusOf(`POST sessions/${id}/abort`, { user_input_id: inputId, version: 2 })).toBe(409)
    await api(`POST sessions/${id}/abort`, { user_input_id: inputId, version: 1 })
    const cancelled = { blocked: false, requests: [{ status: 'cancelled' }] }
    expect(gateway.conversation.snapshot(id).user_inputs).toMatchObject(cancelled)
  })
})

describe('the agent', () => {
  it('shows every kind of work in its demonstration, and serves what it produced', async () => {
    const { id, runId } = await start('完整演示')
    const [request] = (await api(`GET sessions/${id}`)).user_inputs.requests
    // One question is answered by an option, the other in free words; the agent's reply further
    // down has to repeat both.
    const answers = {
      market: { selected_option_ids: ['zz500'], custom_text: null },
      focus: { selected_option_ids: [], custom_text: '不要银行' },
    }
    await api(`POST sessions/${id}/user-inputs/${request.id}/answer`, withRequestId({ version: 1, answers }))
    await gateway.conversation.whenIdle()

    const { turns, path_revision } = await api(`GET sessions/${id}/turns`)
    const [run] = turns[0].runs
    expect(run).toMatchObject({ status: 'completed', message_boundaries: true, stats_status: 'available' })
    expect(turns[0].messages[1].content).toContain('```python')

    const page = await api(`GET sessions/${id}/turns/${turns[0].id}/process?path_revision=${path_revision}`)
    const blocks: { kind: string; content?: string }[] = page.segments[0].timeline
    // Counts distinct kinds, so a demonstration that loses one of its six kinds of block fails
    // here.
    expect(new Set(blocks.map(block => block.kind)).size).toBe(6)
    expect(blocks.map(block => block.content)).toContain('好的，按「中证500、不要银行」继续。')

    const { resources, tasks } = await api(`GET sessions/${id}/resources`)
    expect(resources).toMatchObject([{ kind: 'file' }, { kind: 'factor' }, { kind: 'strategy' }, { kind: 'file' }])
    expect(await api(`GET strategy-backtests/${tasks[1].run_id}`)).toMatchObject({ status: 'succeeded' })

    const picture = await send(`GET runs/${runId}/images/${run.timeline[0].image.image_id}`)
    const png = Buffer.from(await picture.arrayBuffer())
    expect(picture.headers.get('content-type')).toBe('image/png')
    // Skips the four letters of the chunk name to reach the compressed pixels. PNG puts a filter
    // byte before each row, so 320 rows of 640 bytes unpack to 641 * 320 = 205120 bytes.
    expect(inflateSync(png.subarray(png.indexOf('IDAT') + 4))).toHaveLength(641 * 320)
  })

  it('replays a run from where the subscriber stands and goes on live', async () => {
    // Paused before the run starts, so that the subscriber joins at a known point in the middle of
    // it.
    gateway.conversation.pause()
    gateway.conversation.scriptNextRun([started(), say('好的'), end('suspended')])
    const { runId } = await start('你好')
    gateway.conversation.stepUntil('text_delta')
    const frames = await subscribe(`run:${runId}`, { after: 1 })
    gateway.conversation.resume()

    // Event 1 is left out because the subscriber already has it. The exact list also shows that
    // nothing is lost or doubled where replay turns into live events.
    const expected = [{ type: 'stage' }, { seq: 2 }, { seq: 3 }, { seq: 4 }, { seq: 5, type: 'suspended' }]
    await vi.waitFor(() => expect(frames.map(frame => frame.data)).toMatchObject(expected))
  })

  it('plays nothing once it is closed', async () => {
    gateway.conversation.setPace(5)
    const runId = gateway.conversation.sendFromElsewhere(gateway.conversation.seedSession(), '你好')
    gateway.conversation.close()
    // At 5 ms an event, 150 ms would be ample time for a run that was still playing to show
    // itself.
    await new Promise(resolve => setTimeout(resolve, 150))
    expect(gateway.conversation.runEvents(String(runId))).toEqual([])
  })
})

describe('research streams', () => {
  // Without a cursor the subscriber gets the current value, at a known cursor just the patch it
  // missed, and at an unknown one a reset with the whole value.
  it.each([
    [undefined, { event: 'snapshot', data: { base_cursor: null, value: { equity: [1, 2] } } }],
    ['c1', { event: 'patch', data: { base_cursor: 'c1', cursor: 'c2' } }],
    ['lost', { event: 'reset', data: { base_cursor: null, value: { equity: [1, 2] } } }],
  ])('catches up a subscriber at the cursor %s', async (cursor, frame) => {
    const id = gateway.research.create(1001, 'strategy_backtest', { equity: [1] })
    // Appending at offset 1 turns [1] into [1, 2] and moves the cursor from c1 to c2.
    gateway.research.publishPatch(id, [{ op: 'append', path: ['equity'], offset: 1, items: [2] }])
    expect(await subscribe(`strategy-backtest:${id}`, { cursor })).toMatchObject([frame])
  })
})
