/*
 * Drives the realtime connection through fake sockets and fake time, from the topic names to the
 * frames that go out and the ticks that come in. The connection lives in module state, so
 * subscriptions are released when a test finishes and the state listeners are replaced before the
 * next. Tests fire the platform's events by hand on a socket, then compare what it sent and which
 * states were announced. Time moves only when a test advances it, which makes delays exact and
 * leftover timers countable.
 */
import { platform } from '@test/support/fakePlatform'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { marketSocketStateListeners, subscribeMarketTicks, type MarketSubscription } from '.'
import { destinationOf } from './topics'

const CONNECTED = 'CONNECTED\nversion:1.2\n\n\0'
/**
 * The header carries the escaped form of the id "a:b", which `subscribe` uses by default.
 */
const message = (body: string) => `MESSAGE\nsubscription:a\\cb\n\n${body}\0`

/**
 * Records the handlers that the code registers, so a test can fire them by name, even after the
 * socket was closed. `Refused` is the failure callback of connectSocket itself.
 */
function aSocket(refuse: () => void) {
  const on: Record<string, (event?: unknown) => void> = { Refused: refuse }
  const listen = (name: string) => (listener: (typeof on)[string]) => (on[name] = listener)
  return {
    ...{ on, sent: [] as string[], refusesSends: false, close: vi.fn() },
    ...{ onOpen: listen('Open'), onMessage: listen('Message'), onError: listen('Error'), onClose: listen('Close') },
    send(this: { sent: string[]; refusesSends: boolean }, { data, fail }: { data: string; fail(): void }) {
      // Fails synchronously, and reads the flag at the time of the call, so a test can let later
      // retries through.
      if (this.refusesSends) fail()
      else this.sent.push(data)
    },
    receive: (data: unknown) => on.Message({ data }),
    connect: () => [on.Open(), on.Message({ data: CONNECTED })],
  }
}

let sockets: ReturnType<typeof aSocket>[]
let states: string[]

function subscribe(fields: Partial<MarketSubscription> = {}) {
  const release = subscribeMarketTicks({ id: 'a:b', market: 'stock', symbol: '600519.sh', ...fields })
  // Runs after a failed test too, so no subscription leaks into the next one.
  onTestFinished(release)
  return release
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  sockets = []
  states = []
  marketSocketStateListeners.clear()
  marketSocketStateListeners.add(state => states.push(state))
  // push answers the new length, so minus one is the index of the socket just added: it is
  // recorded and returned at once.
  platform.uni.connectSocket.mockImplementation(
    (({ fail }: { fail(): void }) => sockets[sockets.push(aSocket(fail)) - 1]) as never,
  )
})
afterEach(() => void vi.useRealTimers())

it.each([
  [{ market: 'future', symbol: 'sr405.CZCE' }, 'future_tick_SR'],
  [{ market: 'future', symbol: 'X.DCE', underlyingSymbol: ' m ' }, 'future_tick_M'],
  [{ market: 'stock', symbol: '510300.SH', assetType: 'etf' }, 'etf_tick_510300.SH'],
] as const)('listens for %j on %s', (source, topic) => expect(destinationOf(source)).toBe(`/topic/liveData/${topic}`))

it('connects, subscribes with escaped headers, beats, and leaves nothing behind', () => {
  // Line break, colon and backslash have to arrive escaped, NUL has to vanish, and the topic is in
  // upper case.
  const release = subscribe({ symbol: 'x\nack:y\0\\' })
  sockets[0].connect()
  // Exactly one heart-beat interval, hence the single "\n" among the sent frames.
  vi.advanceTimersByTime(20_000)
  release()
  // A close event that arrives after the release must not announce "disconnected" or start a
  // reconnect.
  sockets[0].on.Close({})

  expect(sockets[0].sent).toEqual([
    'CONNECT\naccept-version:1.2\nhost:mirt.localhost\nheart-beat:20000,20000\n\n\0',
    'SUBSCRIBE\nid:a\\cb\ndestination:/topic/liveData/stock_tick_X\\nACK\\cY\\\\\nack:auto\n\n\0',
    '\n',
    'UNSUBSCRIBE\nid:a\\cb\n\n\0',
  ])
  expect([states, sockets[0].close.mock.calls.length, vi.getTimerCount()]).toEqual([
    ['connecting', 'connected', 'idle'],
    1,
    0,
  ])
})

it('reads frames however they are cut, also from bytes', () => {
  const [listener, rawListener] = [vi.fn(), vi.fn()]
  subscribe({ listener, rawListener })
  const [socket] = sockets
  socket.connect()
  // The first cut falls inside a header name, after "MESSAGE\nsubs". The lone "\n" that follows is
  // a heart-beat and must not become part of the frame.
  const split = message('{"price":1}')
  ;[split.slice(0, 12), '\n', `${split.slice(12)}\n\n${message('[]')}${message('{')}${message('null')}`].forEach(
    socket.receive,
  )
  // Turns the "?" into 0xff, a byte that UTF-8 never contains, so it must decode to U+FFFD while
  // the rest of the frame survives.
  const bytes = new TextEncoder().encode(message('{"price":2,"code":"螺?"}')).map(byte => (byte === 0x3f ? 0xff : byte))
  socket.receive(bytes.buffer)

  // flat() removes one level only, so the empty array stays visible as a payload. Broken JSON and
  // null reach nobody.
  expect(rawListener.mock.calls.flat()).toEqual([{ price: 1 }, [], { price: 2, code: '螺\ufffd' }])
  expect(listener.mock.calls.map(([tick]) => tick.price)).toEqual([1, 2])
})

it('tries again after 1, 2, 4 … 30 s, from the start once a connection has lasted, and gives CONNECTED 8 s', () => {
  subscribe()
  function msToNextSocket() {
    const [count, start] = [sockets.length, Date.now()]
    // Moves in steps of 500 ms, so the measured delays are multiples of that.
    while (sockets.length === count) vi.advanceTimersByTime(500)
    return Date.now() - start
  }
  const afterFailure = () => (sockets.at(-1)!.on.Error(), msToNextSocket())
  // A greeting followed at once by a failure does not reset the delays; otherwise all seven would
  // be one second.
  const afterGreeting = () => (sockets.at(-1)!.connect(), afterFailure())

  expect(Array.from({ length: 7 }, afterGreeting)).toEqual([1, 2, 4, 8, 16, 30, 30].map(seconds => seconds * 1000))
  sockets.at(-1)!.connect()
  // The first frame is CONNECT, so the second shows that the subscription was renewed without the
  // caller's help.
  expect(sockets.at(-1)!.sent[1]).toMatch(/^SUBSCRIBE/)
  vi.advanceTimersByTime(5000)
  // After five seconds of connection the delays start again at 1 s. The next socket gets no
  // greeting: 8 s until it is given up, then the second delay of 2 s.
  expect([afterFailure(), msToNextSocket()]).toEqual([1000, 8000 + 2000])
})

it('retries a frame on its own socket only, and hears no failure of an old one', () => {
  const release = subscribe()
  sockets[0].refusesSends = true
  sockets[0].on.Open()
  // Ends the first socket while the retry of its CONNECT is still pending.
  release()

  subscribe()
  sockets[1].refusesSends = true
  sockets[1].on.Open()
  sockets[1].refusesSends = false
  // Time for several retries at 200 ms; the first success has to end them, so CONNECT appears
  // once.
  vi.advanceTimersByTime(1000)
  sockets[1].receive(CONNECTED)
  // The old socket's refusal comes late and must not disturb the connection that replaced it.
  sockets[0].on.Refused()
  expect(sockets[1].sent.map(frame => frame.split('\n')[0])).toEqual(['CONNECT', 'SUBSCRIBE'])
  expect(states.at(-1)).toBe('connected')
})

it('rests in "error" when the platform makes no socket', () => {
  platform.uni.connectSocket.mockImplementation((({ fail }: { fail(): void }) => fail()) as never)
  subscribe()
  // No timer is left, so "error" is not followed by automatic attempts.
  expect([states, vi.getTimerCount()]).toEqual([['connecting', 'error'], 0])
})
