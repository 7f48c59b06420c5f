/*
 * Drives the client through a fake socket and checks two things: what listeners hear and which
 * commands go out. The helpers build frames for a run and for a research channel. `listeningTo`
 * connects and takes away the commands sent so far, so a later expectation sees only what its own
 * frames caused.
 */
import { anEvent, realtimeRig } from '@test/support/realtimeRig'
import { describe, expect, it } from 'vitest'
import type { RealtimeEvent } from './types'

/**
 * `more` is spread last, so a test can replace the type, for example to end the run.
 */
const runtime = (seq: unknown, more = {}) => anEvent('run:r', 'runtime', { type: 'text_delta', seq, ...more })
const stage = (code: string, at: string) => anEvent('run:r', 'stage', { type: 'stage', stage: { code, at } })
/**
 * An event that is not `runtime` shows up as false instead of a number.
 */
const seqsOf = (events: RealtimeEvent[]) => events.map(event => event.event === 'runtime' && event.data.seq)

const BACKTEST = 'strategy-backtest:b'
/**
 * `base_cursor` stays null for a snapshot; a patch overrides it with the version it builds on.
 */
function research(event: string, cursor: string, more: object) {
  return anEvent(BACKTEST, event, {
    protocol: 2,
    id: 'b',
    kind: 'strategy_backtest',
    cursor,
    base_cursor: null,
    ...more,
  })
}

async function listeningTo(channel: string) {
  const rig = realtimeRig()
  const heard = rig.listen(channel)
  await rig.connect()
  rig.socket().takeCommands()
  return { ...rig, heard }
}

describe('subscriptions', () => {
  // An id may have 160 characters, so 161 is the first length refused.
  it.each(['session:', 'user:1', 'run:a/b', `run:${'x'.repeat(161)}`])('refuses the channel %s', channel => {
    expect(() => realtimeRig().listen(channel)).toThrow('无效的实时订阅')
  })

  // The first listener releases twice, which must count once, or the second would lose the
  // channel. Listening again asks for everything after 0, although position 1 had been reached
  // before.
  it('holds a channel from its first listener to its last, then forgets the position', async () => {
    const { socket, listen, heard } = await listeningTo('run:r')
    const second = listen('run:r')
    socket().receive(runtime(1))
    heard.release()
    heard.release()
    expect(socket().takeCommands()).toEqual([])

    second.release()
    listen('run:r')
    expect(socket().takeCommands()).toEqual([
      { type: 'unsubscribe', channel: 'run:r' },
      { type: 'subscribe', channel: 'run:r', after: 0 },
    ])
  })

  // Request numbers run on across connections: four subscribes came first, so the next is 5. The
  // completed run is not asked for again. A session has no position to send, a run sends its last
  // number and a research channel its cursor.
  it('continues every unfinished channel from its position after a suspension', async () => {
    const { client, socket, connect, listen } = realtimeRig()
    for (const channel of ['session:s', 'run:r', 'run:done', BACKTEST]) listen(channel)
    await connect()
    socket().receive(runtime(1), anEvent('run:done', 'runtime', { type: 'completed', seq: 1 }))
    socket().receive(research('snapshot', 'c1', { value: {} }))
    client.suspend()
    await connect()

    expect(socket().sent).toEqual([
      '{"type":"subscribe","channel":"session:s","requestId":"next-5"}',
      '{"type":"subscribe","channel":"run:r","after":1,"requestId":"next-6"}',
      '{"type":"subscribe","channel":"strategy-backtest:b","cursor":"c1","requestId":"next-7"}',
    ])
  })

  // Both subscriptions have the same channel name. The old release must act only on the
  // subscription it was made for, so the newer listener still gets its event.
  it('does not let a release from before `destroy` end a newer subscription', async () => {
    const { client, socket, connect, listen, heard } = await listeningTo('run:r')
    client.destroy()
    const newer = listen('run:r')
    await connect()
    heard.release()
    socket().receive(runtime(1))
    expect([seqsOf(heard.events), seqsOf(newer.events)]).toEqual([[], [1]])
  })

  // Position 1 is delivered twice because `reset` starts a new stream, which knows neither the old
  // position nor the end.
  it('starts an ended channel from its beginning on `reset`', async () => {
    const { client, socket, heard } = await listeningTo('run:r')
    socket().receive(runtime(1, { type: 'failed' }))
    client.reset('run:r')
    socket().receive(runtime(1))
    expect(socket().takeCommands()).toMatchObject([{ type: 'unsubscribe' }, { type: 'subscribe', after: 0 }])
    expect(seqsOf(heard.events)).toEqual([1, 1])
  })

  // None of the unknown frames may count as a failure of the connection, so the state has to stay
  // `connected`. The last one is well formed but belongs to a channel nobody listens to.
  it("tells only a channel's own listeners of its error, and passes over what it does not know", async () => {
    const { client, socket, listen, heard } = await listeningTo('session:s')
    const other = listen('run:r')
    socket().receive({ type: 'error', code: 'CHANNEL_NOT_FOUND', message: '会话不存在', channel: 'session:s' })
    socket().receive('[]', { type: 'news' }, new ArrayBuffer(1), anEvent('session:s', 'patch', {}))
    socket().receive(anEvent('session:s', 'snapshot', []), anEvent('session:x', 'snapshot', {}))

    expect([heard.messages(), heard.events, other.errors, client.state]).toEqual([['会话不存在'], [], [], 'connected'])
  })
})

describe('a run channel', () => {
  // Each frame comes after position 1. An empty `sent` shows that the frame was not taken for a
  // gap either, which would have led to a new subscription.
  it.each([
    ['a repeat', runtime(1)],
    ["another run's event", runtime(2, { run_id: 'other' })],
    ['a position that is no integer', runtime('2')],
    ['a stage passed off as runtime', runtime(2, { type: 'stage' })],
    ['a stage without code', stage('', '2026-01-01T00:00:00Z')],
    ['a stage without time', stage('queued', 'soon')],
  ])('drops %s', async (_name, frame) => {
    const { socket, heard } = await listeningTo('run:r')
    socket().receive(runtime(1), frame)
    expect([heard.events, socket().sent]).toEqual([[runtime(1)], []])
  })

  // Stages carry no number, so one may come before the first runtime event. `suspended` ends the
  // run just as completion does, and from then on stages are dropped too.
  it('delivers stages at any position, and nothing after the end', async () => {
    const { socket, heard } = await listeningTo('run:r')
    const queued = stage('queued', '2026-01-01T00:00:00Z')
    const end = runtime(1, { type: 'suspended', run_id: 'r' })
    socket().receive(queued, end, runtime(2), queued)
    expect(heard.events).toEqual([queued, end])
  })

  // After 1 and 2, the 4 reveals a gap and the client asks for what follows 2. Then 3 and 4 arrive
  // in order, 6 reveals the next gap, and the client asks for what follows 4. Progress in between
  // is what permits the second request.
  it('repairs one gap after another by asking again', async () => {
    const { socket, heard } = await listeningTo('run:r')
    socket().receive(...[1, 2, 4, 3, 4, 6, 5, 6].map(seq => runtime(seq)))
    expect(seqsOf(heard.events)).toEqual([1, 2, 3, 4, 5, 6])
    expect(socket().takeCommands()).toMatchObject([{ type: 'unsubscribe' }, { after: 2 }, {}, { after: 4 }])
  })

  // The 4 leads to a new request, but 5 follows with nothing in order between them, so the run is
  // given up. The late 3 would have fitted and is still dropped. Slicing off two commands skips
  // the pair sent for the first gap. Only this channel ends; the connection stays up.
  it('ends at a second gap before anything arrived in order', async () => {
    const { client, socket, heard } = await listeningTo('run:r')
    socket().receive(...[1, 2, 4, 5, 3].map(seq => runtime(seq)))
    expect(seqsOf(heard.events)).toEqual([1, 2])
    expect(heard.errors).toMatchObject([{ status: 0, code: 'NEXT_RUN_EVENT_GAP' }])
    expect(socket().takeCommands().slice(2)).toEqual([{ type: 'unsubscribe', channel: 'run:r' }])
    expect(client.state).toBe('connected')
  })
})

describe('a research channel', () => {
  const first = research('snapshot', 'c1', { value: { title: '动量', progress: 1 } })
  // Every patch made here sets `progress` to 2 and marks the research as finished.
  const patch = (base: string, cursor: string) =>
    research('patch', cursor, { base_cursor: base, ops: [{ op: 'set', path: ['progress'], value: 2 }], terminal: true })

  // The repeated patch no longer starts from the current cursor's predecessor and adds no event.
  // The late listener gets one snapshot built from the merged value, not the two frames that led
  // to it.
  it('delivers the merged value once per version, and at once to a late listener', async () => {
    const { socket, listen, heard } = await listeningTo(BACKTEST)
    socket().receive(first, patch('c1', 'c2'), patch('c1', 'c2'))
    const late = listen(BACKTEST)

    const value = { title: '动量', progress: 2 }
    const update = { value, cursor: 'c2', reset: false, terminal: true }
    expect(heard.events).toMatchObject([{ event: 'snapshot' }, { event: 'patch', research: update }])
    expect(late.events).toEqual([{ ...research('snapshot', 'c2', { value, terminal: true }), research: update }])
  })

  // The channel stands at c1, so a patch based on c2 does not fit. The second misfit must not send
  // another request while the first is unanswered. The new subscription has no cursor, which asks
  // for a whole snapshot instead of a continuation.
  it('asks once for a snapshot when a patch does not fit, and applies it as a reset', async () => {
    const { socket, heard } = await listeningTo(BACKTEST)
    socket().receive(
      first,
      patch('c2', 'c3'),
      patch('c3', 'c4'),
      research('snapshot', 'c4', { value: { status: 'ok' } }),
    )

    expect(socket().takeCommands()).toEqual([
      { type: 'unsubscribe', channel: BACKTEST },
      { type: 'subscribe', channel: BACKTEST },
    ])
    // The frame came in as a snapshot but is delivered as `reset`. The title is carried over from
    // the former value, while `progress` is gone.
    expect(heard.events.slice(1)).toMatchObject([{ event: 'reset', data: { reset: true }, research: { reset: true } }])
    expect(heard.events[1]).toHaveProperty('research.value', { title: '动量', status: 'ok' })
  })
})
