/*
 * Runs the client against a test gateway and checks that a run arrives complete and in order
 * despite disturbances, that a refused channel leaves the connection up, and that a 4401 close
 * signs the user out. Before each test a credential is lent and a run of four events is served.
 * Most tests follow a channel with a client of their own; the last one uses the app's shared
 * client.
 */
import { Refusal } from '@gateway/core/routes'
import { lendCredential, useGateway } from '@test/support/gateway'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { installAuthFailureHandler } from '@/services/api/authGates'
import { RealtimeClient } from './client'
import { systemClock } from './clock'
import { realtimeClient } from './realtimeClient'

const gateway = useGateway()

/**
 * The long text takes 13 bytes * 10,000 = 130,000 bytes in UTF-8, more than three chunks hold, and
 * its multi-byte characters can be split at a chunk's border.
 */
const runEvents = [
  { type: 'started', seq: 1 },
  { type: 'text_delta', seq: 2, text: '沪深300📈'.repeat(10_000) },
  { type: 'text_delta', seq: 3, text: '。' },
  { type: 'completed', seq: 4 },
]

beforeEach(() => {
  lendCredential(gateway)
  gateway.realtime.serve('run', ({ id, after, send }) => {
    if (id !== 'r') throw new Refusal(404, 'CHANNEL_NOT_FOUND', '运行不存在')
    // The sequence numbers start at 1, so the position equals the number of events already
    // received: after 2, slice(2) goes on with seq 3.
    for (const event of runEvents.slice(after)) send('runtime', event)
    return () => {}
  })
})

/** The app's own defaults, but for a reconnect that takes no time. */
async function follow(channel: `run:${string}`) {
  const client = new RealtimeClient({
    clock: {
      now: systemClock.now,
      // The shortest reconnect delay is 800 to 1,200 ms with its jitter and becomes 0. The
      // handshake and heartbeat timers of 15,000 ms keep their length.
      after: (delayMs, action) => systemClock.after(delayMs < 2000 ? 0 : delayMs, action),
    },
  })
  onTestFinished(() => client.destroy())
  const received: unknown[] = []
  const errors: string[] = []
  // Subscribing first opens nothing; the hello that connect waits for then sends the subscribe
  // command.
  client.subscribe(
    channel,
    ({ data }) => received.push(data),
    error => errors.push(error.message),
  )
  await client.connect()
  return { received, errors }
}

// The last column lists the position in each subscribe command. With seq 3 left out, the client
// asks again after 2; a cut inside the first event makes it start from 0 again.
it.each([
  ['nothing goes wrong', () => {}, [0]],
  ['everything comes in chunks', () => gateway.realtime.chunkEverything(), [0]],
  ['an event comes twice', () => gateway.realtime.repeatSeq(2), [0]],
  ['an event is left out', () => gateway.realtime.skipSeq(3), [0, 2]],
  ['the socket is cut inside a frame', () => gateway.realtime.cutInNextEvent(), [0, 0]],
  [
    'the socket is cut inside a chunked frame',
    () => gateway.realtime.cutInNextEvent(({ data }) => data === runEvents[1]),
    [0, 1],
  ],
])('delivers a whole run once and in order when %s', async (_name, disturb, positionsAsked) => {
  disturb()
  const { received } = await follow('run:r')

  await expect.poll(() => received.length).toBe(runEvents.length)
  expect(received).toEqual(runEvents)
  const subscribes = gateway.realtime.commands.filter(command => command.type === 'subscribe')
  expect(subscribes.map(command => command.after)).toEqual(positionsAsked)
})

it('reports an event that never comes, and lets go of the channel', async () => {
  gateway.realtime.skipSeq(3, 'forever')
  const { errors } = await follow('run:r')
  await expect.poll(() => errors).toEqual(['运行进度有缺失，正在同步会话结果'])
  await expect.poll(() => gateway.realtime.channels).toEqual([])
})

it('hears why a channel was refused and stays connected', async () => {
  const { errors } = await follow('run:other')
  await expect.poll(() => errors).toEqual(['运行不存在'])
  expect(gateway.realtime.connectionCount).toBe(1)
})

// The state becomes "error" before the handler is called, so it can be read as soon as the handler
// has run.
it('signs the user out when the gateway closes with 4401', async () => {
  const signOut = vi.fn(async () => {})
  installAuthFailureHandler(signOut)
  onTestFinished(() => realtimeClient.destroy())
  await realtimeClient.connect()
  gateway.realtime.closeAll(4401)

  await expect.poll(() => signOut.mock.calls.length).toBe(1)
  expect(realtimeClient.state).toBe('error')
})
