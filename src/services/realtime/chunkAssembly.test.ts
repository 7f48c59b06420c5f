/*
 * Feeds the client with chunks made by the gateway's own `chunkFrames`, intact or altered in one
 * respect. Intact ones must come out as the original event; an altered one must end in a single
 * error and a reconnection.
 */
import { chunkFrames } from '@gateway/realtime/chunks'
import { anEvent, realtimeRig } from '@test/support/realtimeRig'
import { expect, it } from 'vitest'

const INVALID = '实时数据分片无效，正在恢复连接'

/**
 * Each sign takes four bytes, so the text is a little over 40,000 bytes and needs two chunks of at
 * most 32,768.
 */
const event = anEvent('session:s', 'snapshot', { title: '📈'.repeat(10_000) })
const [begin, first, second, end] = chunkFrames(JSON.stringify(event), 'b1')
const oneChunk = (bytes: number, data: string) => [{ ...begin, bytes, total: 1 }, { ...first, data }, end]

async function receiving(frames: (object | string)[]) {
  const rig = realtimeRig()
  const session = rig.listen('session:s')
  await rig.connect()
  rig.socket().receive(...frames)
  return { ...rig, session }
}

it('joins chunks that were cut inside a character, frame after frame', async () => {
  // The replacement character proves that the cut falls inside a sign. Without that the test would
  // not show that decoding waits for the whole.
  const lastByteOfFirst = Buffer.from(JSON.stringify(event)).subarray(0, 32_768).toString().slice(-1)
  expect(lastByteOfFirst).toBe('\ufffd')

  const { session, wait } = await receiving([begin, first, second, end, begin, first, second, end])
  // Waits out the time limit to show that a finished frame leaves no timer behind.
  await wait(30_000)
  expect([session.events, session.errors]).toEqual([[event, event], []])
})

// 32,769 bytes need two chunks, so a total of 1 contradicts them. For 2,097,153 bytes 65 chunks
// would be right, so only the size is refused.
it.each([
  ['a total that does not fit the size', [{ ...begin, bytes: 32_769, total: 1 }], INVALID],
  ['more than 2 MiB', [{ ...begin, bytes: 2_097_153, total: 65 }], INVALID],
  ['a bad id', [{ ...begin, id: 'a.b' }], INVALID],
  ['a second begin', [begin, begin], INVALID],
  ['a chunk without begin', [first], INVALID],
  ["another frame's chunk", [begin, { ...first, id: 'b2' }], INVALID],
  ['a wrong index', [begin, { ...first, index: 1 }], INVALID],
  ['a short chunk', [begin, { ...second, index: 0 }], INVALID],
  ['a chunk too many', [begin, first, second, { ...second, index: 2, data: '' }], INVALID],
  ['an early end', [begin, first, end], INVALID],
  ['an unknown step', [begin, { type: 'blob.abort', id: 'b1' }], INVALID],
  ['leftover bits', oneChunk(1, 'QR=='), INVALID],
  ['an encoded surrogate', oneChunk(3, '7aCA'), INVALID],
  ['a pong in between', [begin, first, { type: 'pong' }], '实时数据分片被中断'],
  ['content that is no JSON', chunkFrames('{'), '实时数据格式错误'],
  ['content that is no event', chunkFrames('{"type":"pong"}'), '重组后的实时事件无效'],
])('reconnects after %s', async (_name, frames, message) => {
  const { client, session } = await receiving(frames)
  expect([session.messages(), session.events, client.state]).toEqual([[message], [], 'reconnecting'])
})

it('gives a chunked frame 30 s, and the next connection a clean start', async () => {
  const { socket, session, wait, greet } = await receiving([begin, first])
  await wait(29_999)
  expect(session.messages()).toEqual([])
  // One millisecond reaches the limit of 30 s, and the other 1000 pass until the next attempt.
  await wait(1001)
  greet()
  socket().receive(begin, first, second, end)
  expect([session.messages(), session.events]).toEqual([['实时数据分片接收超时'], [event]])
})
