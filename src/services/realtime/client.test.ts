/*
 * Runs the client against fake sockets and timers, from the ticket to the open connection and its
 * end. `dial` stops short of the server's hello, `greet` delivers it, and `connect` goes all the
 * way. A failure leads to one of three outcomes: another attempt, a stop in `error`, or a stop
 * that also signs the user out. The last group changes the account while the client is in use.
 */
import { A_TICKET, anEvent, realtimeRig, type FakeSocket } from '@test/support/realtimeRig'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { ApiError } from '@/services/api/apiError'
import { credentialProvider } from '@/services/api/authGates'
import { systemClock } from './clock'

describe('connecting', () => {
  it('shares one attempt and one socket among all callers', async () => {
    const { client, sockets, wait, greet } = realtimeRig()
    const states: string[] = []
    client.onState(state => states.push(state))

    const attempt = client.connect()
    // `resume` must return the very same promise, not merely another one that settles alike.
    expect(client.resume()).toBe(attempt)
    await wait()
    greet()
    // A second hello must change nothing, hence a single `connected` in the list of states.
    greet()
    await attempt
    await client.connect()

    expect(sockets.map(socket => socket.protocols)).toEqual([['mirt-mobile-v2', `mirt-ticket.${A_TICKET}`]])
    expect(states).toEqual(['disconnected', 'connecting', 'connected'])
  })

  // The first attempt is rejected at once, and what it had begun must not open a socket later.
  // Only the second attempt does.
  it('connects when resumed in the very moment it was suspended', async () => {
    const { client, sockets, wait, greet } = realtimeRig()
    const first = client.connect()
    client.suspend()
    const second = client.resume()

    await expect(first).rejects.toThrow('实时连接已暂停')
    await wait()
    greet()
    await second
    expect(sockets).toHaveLength(1)
  })

  // A hello would normally connect and 4401 would report an error. After a suspension neither has
  // an effect, and no timer is left that could reconnect.
  it('stays down after a suspension, whatever the old socket still says', async () => {
    const { client, socket, dial, greet, listen } = realtimeRig()
    const session = listen('session:s')
    await dial()
    client.suspend()
    greet()
    socket().server.onClose(4401)

    expect([client.state, socket().isClosed, session.errors, vi.getTimerCount()]).toEqual(['disconnected', true, [], 0])
  })

  // A random value of 0.5 gives the plain delay; 0 shortens it by a fifth, so 1000 ms become 800.
  it('waits ever longer, with jitter, while the server is out of reach or only greets', async () => {
    let random = 0.5
    const { sockets, socket, wait, dial, greet } = realtimeRig({ random: () => random })
    // Checks both sides of the moment: no new socket one millisecond before the delay is over, and
    // exactly one when it is.
    async function expectRetryAfter(delayMs: number) {
      const count = sockets.length
      socket().server.onError()
      await wait(delayMs - 1)
      expect(sockets).toHaveLength(count)
      await wait(1)
      expect(sockets).toHaveLength(count + 1)
    }

    await dial()
    for (const seconds of [1, 2, 4, 8, 15, 30, 30]) await expectRetryAfter(seconds * 1000)
    // As in maintenance. The first time it may as well be a phone that is back and changes its network.
    for (const seconds of [1, 2, 4, 8, 15, 30, 30]) {
      greet()
      await expectRetryAfter(seconds * 1000)
    }
    greet()
    // Five seconds of staying connected bring the delay back to its first step, which a hello
    // alone does not do each time.
    await wait(5000)
    random = 0
    await expectRetryAfter(800)
  })

  it('retries a socket that the platform refuses while opening it', async () => {
    const close = vi.fn()
    const { client, dial } = realtimeRig({
      socket(_address, _protocols, listener) {
        // The error is reported before the factory has returned its socket. The client must still
        // close the socket it receives afterwards, and plan just one retry.
        listener.onError()
        return { send() {}, close }
      },
    })
    await dial()
    expect([client.state, close.mock.calls.length, vi.getTimerCount()]).toEqual(['reconnecting', 1, 1])
  })
})

describe('failures', () => {
  // By default the body repeats the code, as an answer of the service does. The firewall row
  // passes HTML instead, and its 403 therefore signs nobody out.
  const refusal = (status: number, code = 'X', body: unknown = { code }) =>
    Promise.reject(new ApiError(status, code, '被拒绝', body))

  // The last column counts sign-outs. A bad address stops without one, since neither a retry nor a
  // new login would change the setting.
  it.each([
    ['401', () => refusal(401), '被拒绝', 'error', 1],
    ['403', () => refusal(403), '被拒绝', 'error', 1],
    ["a firewall's 403", () => refusal(403, 'HTTP_403', '<html>Blocked</html>'), '被拒绝', 'reconnecting', 0],
    ['404', () => refusal(404), '实时服务暂不可用', 'reconnecting', 0],
    ['500', () => refusal(500), '被拒绝', 'reconnecting', 0],
    ['a bad address', () => refusal(503, 'NEXT_REALTIME_CONFIG_INVALID'), '被拒绝', 'error', 0],
    ['no error at all', () => Promise.reject('boom'), '实时连接失败', 'reconnecting', 0],
    ['15 characters', () => 'x'.repeat(15), '实时连接凭证无效', 'reconnecting', 0],
  ])('before the socket: %s', async (_name, ticket, message, state, signOuts) => {
    const { client, sockets, signOut, wait } = realtimeRig({ ticket })
    // The caller's promise is rejected even when the client goes on trying by itself.
    await expect(client.connect()).rejects.toThrow(message)
    await wait()
    expect([client.state, signOut.mock.calls.length, sockets]).toEqual([state, signOuts, []])
  })

  const closing = (code: number) => (socket: FakeSocket) => socket.server.onClose(code)
  const sending = (frame: object | string) => (socket: FakeSocket) => socket.receive(frame)
  const error = (code: string, message?: string) => sending({ type: 'error', code, message })

  // 700,000 characters of three bytes each make 2,100,000 bytes, which is over the limit of
  // 2,097,152 although the count of characters is far below it.
  it.each([
    ['close 1006', closing(1006), '实时连接已断开', 'reconnect'],
    ['close 1008', closing(1008), '实时连接已断开', 'stop'],
    ['close 4401', closing(4401), '登录已失效，请重新登录', 'sign-out'],
    ['close 4403', closing(4403), '登录已失效，请重新登录', 'sign-out'],
    ['another protocol', sending({ type: 'hello', protocol: '2' }), '实时协议版本不匹配', 'stop'],
    ['no JSON', sending('{'), '实时数据格式错误', 'stop'],
    ['over 2 MiB in bytes only', sending({ text: '沪'.repeat(700_000) }), '实时数据格式错误', 'stop'],
    ['a stream outage', error('STREAM_UNAVAILABLE'), '实时订阅失败', 'reconnect'],
    ['maintenance', error('MAINTENANCE', '系统维护中，请稍后重新登录'), '系统维护中，请稍后重新登录', 'reconnect'],
    ['a refused right', error('FORBIDDEN', '无权订阅'), '无权订阅', 'stop'],
    ['a refused user', error('UNAUTHORIZED', '认证失败'), '认证失败', 'sign-out'],
  ])('on the socket: %s', async (_name, disturb, message, outcome) => {
    const { client, sockets, signOut, wait, dial, listen } = realtimeRig()
    const session = listen('session:s')
    await dial()
    disturb(sockets[0])
    // One second is the first retry delay, so a reconnecting client has opened its second socket
    // by now. That socket has not been greeted, which is why the state is still `reconnecting`.
    await wait(1000)

    expect(session.messages()).toEqual([message])
    expect(sockets.map(socket => socket.isClosed)).toEqual(outcome === 'reconnect' ? [true, false] : [true])
    expect(client.state).toBe(outcome === 'reconnect' ? 'reconnecting' : 'error')
    expect(signOut).toHaveBeenCalledTimes(outcome === 'sign-out' ? 1 : 0)
  })

  // The close code refuses the credential the socket was opened with. The user holds another one
  // by then and must keep it.
  it('signs nobody out when the refused credential has been replaced', async () => {
    const { account, socket, signOut, dial } = realtimeRig()
    await dial()
    account.token = 'token-b'
    socket().server.onClose(4401)
    expect(signOut).not.toHaveBeenCalled()
  })

  // The limit runs while the socket is open but has not been greeted.
  it('gives up on a hello after 15 s', async () => {
    const { wait, dial, listen } = realtimeRig()
    const session = listen('session:s')
    await dial()
    await wait(14_999)
    expect(session.messages()).toEqual([])
    await wait(1)
    expect(session.messages()).toEqual(['实时连接超时'])
  })

  it('reconnects when a command cannot be sent, even if a listener throws', async () => {
    const { client, sockets, wait, connect, listen } = realtimeRig()
    const log = vi.spyOn(console, 'error').mockImplementationOnce(() => {})
    await connect()
    // This error listener throws and is told before the run's listener. The failure has to be
    // logged once, and the run's listener must still hear its message.
    client.subscribe('session:s', vi.fn(), () => expect.unreachable())
    sockets[0].refusesToSend = true
    const run = listen('run:r')
    await wait(1000)

    expect([run.messages(), sockets.length, log.mock.calls.length]).toEqual([['实时连接发送失败'], 2, 1])
  })
})

describe('the heartbeat', () => {
  // Beats come every 15 s and the only pong at 15 s. The beat at 60 s finds it 45 s old, which is
  // still allowed, so four pings go out. The beat at 75 s ends the connection, although an event
  // arrived just before.
  it('drops a server at the first beat after 45 s without a pong; events do not count', async () => {
    const { socket, wait, connect, listen } = realtimeRig()
    const session = listen('session:s')
    await connect()
    await wait(15_000)
    socket().receive({ type: 'pong' })
    await wait(59_999)
    socket().receive(anEvent('session:s', 'snapshot', {}))
    expect(session.messages()).toEqual([])
    expect(socket().takeCommands().slice(1)).toEqual(Array(4).fill({ type: 'ping' }))

    await wait(1)
    expect(session.messages()).toEqual(['实时连接心跳超时'])
  })

  // Every timer takes a minute here, as browsers may slow them in a hidden tab. Each pong is thus
  // 60 s old at the next beat, beyond the usual 45 s, yet the ping before it was answered. The
  // fourth ping gets no answer, so the fifth beat gives up.
  it('keeps a hidden tab connected while pings are answered, and still notices when they are not', async () => {
    const { client, socket, wait, connect } = realtimeRig({
      clock: { now: systemClock.now, after: (_delayMs, action) => systemClock.after(60_000, action) },
    })
    await connect()
    for (let minute = 0; minute < 3; minute++) {
      await wait(60_000)
      expect(socket().takeCommands()).toEqual([{ type: 'ping' }])
      socket().receive({ type: 'pong' })
    }
    await wait(60_000)
    expect(client.state).toBe('connected')
    await wait(60_000)
    expect(client.state).toBe('reconnecting')
  })
})

describe('a change of account', () => {
  // The change is noticed when the next frame arrives. The client then closes quietly: the frame
  // is not delivered, no error is reported and no retry follows.
  it('lets no further frame reach the listeners', async () => {
    const { client, account, socket, connect, listen } = realtimeRig()
    const session = listen('session:s')
    await connect()
    account.token = 'token-b'
    socket().receive(anEvent('session:s', 'snapshot', {}))

    expect([client.state, socket().isClosed, session.events, session.errors]).toEqual(['disconnected', true, [], []])
  })

  // The first socket is still waiting for its hello when the account changes. It is closed, and
  // the new one sends no subscribe for the former account's session.
  it('connects afresh and without the old subscriptions, also in the middle of an attempt', async () => {
    const { client, account, sockets, dial, connect, listen } = realtimeRig()
    listen('session:s')
    await dial()
    account.token = 'token-b'
    await connect()

    expect([client.state, sockets[0].isClosed, sockets[1].sent]).toEqual(['connected', true, []])
  })

  // The user id decides whether it is the same account, so a new token alone keeps the connection
  // and its subscriptions.
  it('is not what happens when the same user signs in again, even if the old credential is refused then', async () => {
    const signIn = (token: string) => {
      credentialProvider.current = () => ({ token, userId: '1001', locale: 'zh-CN' })
    }
    // The provider is shared module state and would otherwise reach into later tests.
    onTestFinished(() => void (credentialProvider.current = null))
    signIn('token-a')
    const { client, socket, signOut, wait, connect, greet, listen } = realtimeRig({ credential: () => undefined })
    const session = listen('session:s')
    await connect()
    signIn('token-b')
    socket().receive(anEvent('session:s', 'snapshot', {}))
    expect([client.state, session.events.length]).toEqual(['connected', 1])

    // The refusal concerns the replaced token, so the client reconnects instead of signing out,
    // and asks for the session again.
    socket().server.onClose(4401)
    await wait(1000)
    greet()
    expect([client.state, signOut.mock.calls]).toEqual(['connected', []])
    expect(socket().takeCommands()).toEqual([{ type: 'subscribe', channel: 'session:s' }])
  })

  // The token changes while the ticket is being fetched. The attempt must fail before a socket is
  // opened with that ticket.
  it('does not use a ticket fetched for the previous account', async () => {
    const { client, account, sockets } = realtimeRig()
    const attempt = client.connect()
    account.token = 'token-b'
    await expect(attempt).rejects.toThrow('登录状态已变化')
    expect(sockets).toEqual([])
  })
})
