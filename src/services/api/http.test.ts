/*
 * Drives the request layer against a fake gateway and platform: which headers a call carries, how
 * a reply becomes a body or an `ApiError`, and whose account a call belongs to. The cases share
 * the module state in the auth gates, so every test starts with a lent credential and a newly
 * installed sign-out handler. Tests about signed-out calls then clear the provider themselves,
 * before they make the call.
 */
import { platform, routeTestHost, usePlatform } from '@test/support/fakePlatform'
import { lendCredential, useGateway } from '@test/support/gateway'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { credentialProvider, installAuthFailureHandler, installAuthInitializer } from './authGates'
import { apiRequest, buildRequestHeaders, normalizeBearerToken } from './http'

const gateway = useGateway({ sampleData: false })
const signOut = vi.fn(async () => {})
/**
 * The sign-out starts from a zero-delay timer, so a test has to let real timers run before it
 * counts calls of `signOut`.
 */
const afterTimers = () => new Promise(resolve => setTimeout(resolve, 20))
let token: string

// Installing the handler again also creates a new gate, so a sign-out still pending from the
// previous test cannot be shared by this one.
beforeEach(() => {
  token = lendCredential(gateway)
  signOut.mockClear()
  installAuthFailureHandler(signOut)
})
// Runs even when a test fails halfway. With fake timers left on, `afterTimers` would wait forever
// in the tests that follow.
afterEach(() => vi.useRealTimers())

describe('headers', () => {
  // The caller's `UID` differs from `uid` only in case, yet it must be replaced and not sent
  // beside it. The caller's content type does win over the default.
  it('names the signed-in user, whatever user id the caller passes', async () => {
    const headers = await buildRequestHeaders({ headers: { UID: '7', 'content-type': 'text/plain' } })
    expect(headers).toEqual({
      'content-type': 'text/plain',
      'X-POC-Locale': 'zh-CN',
      'zentrafol-auth': '2',
      Authorization: token,
      uid: '1001',
    })
  })

  // Offers the credential by three ways at once, the `token` option and two headers in unusual
  // case; none may get through.
  it('keeps every credential out of a public call', async () => {
    const headers = await buildRequestHeaders({ auth: 'public', token, headers: { authorization: token, Uid: '1001' } })
    expect(Object.keys(headers)).toEqual(['Content-Type', 'X-POC-Locale', 'zentrafol-auth'])
  })

  // An explicit token means that no session is needed, so the call neither waits for the
  // initializer nor triggers a sign-out. The `Bearer` prefix is stripped before sending.
  it('sends an explicit token without a user id while nobody is signed in', async () => {
    credentialProvider.current = null
    await apiRequest('/velmoApi/user/info', { target: 'auth', token: `Bearer ${token}` })
    expect(gateway.log[0].headers.authorization).toBe(token)
    expect(gateway.log[0].headers).not.toHaveProperty('uid')
  })

  // The last id is 2^53 + 1, which a JavaScript number cannot hold: it would round to
  // 9007199254740992 and name a different user. `1e3` is numeric but not written as plain digits.
  it.each(['0', '-3', '1e3', '9007199254740993'])('sends no user id for %s', async userId => {
    credentialProvider.current = () => ({ token, userId, locale: '' })
    expect(await buildRequestHeaders()).not.toHaveProperty('uid')
  })

  // Repeated prefixes all go, and a prefix with nothing after it is no token. A line break could
  // begin another header, so it voids the whole text. Without a space, `bearerabc` is itself the
  // token.
  it.each([
    [' bearer BEARER  abc ', 'abc'],
    ['Bearer', null],
    ['abc\r\nuid: 1', null],
    ['bearerabc', 'bearerabc'],
  ])('reads the token %j as %j', (text, bare) => expect(normalizeBearerToken(text)).toBe(bare))
})

describe('replies', () => {
  // The code `constructor` exists on every plain object, so a lookup that is not limited to own
  // keys would return a function as the message. The reply's own text wins where it has one; a
  // blank text is passed over.
  it.each([
    [500, { detail: [1, { msg: 'M' }] }, 'HTTP_500', 'M'],
    [422, { detail: [{ loc: 1 }, { message: 'second' }] }, 'HTTP_422', 'second'],
    [409, { detail: { code: 'moved', errors: [{ message: ' ' }, { message: 'E' }] } }, 'moved', 'E'],
    [400, { detail: 'D' }, 'HTTP_400', 'D'],
    [404, { error: { code: 'not_found' } }, 'not_found', '请求的资源不存在'],
    [400, { code: 'NOT_FOUND', message: 'own' }, 'NOT_FOUND', 'own'],
    [400, { code: 'constructor', message: 'own' }, 'constructor', 'own'],
    [502, '<html>Bad gateway</html>', 'HTTP_502', 'Request failed'],
  ])('%i %j fails with %s', async (status, body, code, message) => {
    gateway.faults.answer('GET models', status, body)
    await expect(apiRequest('/api/models')).rejects.toMatchObject({
      name: 'ApiError',
      status,
      code,
      message,
      details: body,
    })
  })

  it.each([
    ['ios', '算力余额不足。'],
    ['android', '请充值'],
  ] as const)('words a low balance on %s', async (kind, message) => {
    usePlatform(kind)
    gateway.faults.answer('GET models', 402, { code: 'insufficient_balance', message: '请充值' })
    await expect(apiRequest('/api/models')).rejects.toMatchObject({ message })
  })

  // Two replies are prepared because the same body is read twice: the public call gets it as data,
  // the other one fails with 401.
  it.each([[{ code: '401' }], [{ code: 401 }], [{ id: 'f1', msgKey: 'COMMON_UNAUTHORIZED' }]])(
    'takes %j inside a 200 for a rejected credential, unless the call is public',
    async body => {
      gateway.faults.answer('GET models', 200, body, { times: 2 })
      expect(await apiRequest('/api/models', { auth: 'public' })).toEqual(body)
      await expect(apiRequest('/api/models')).rejects.toMatchObject({ status: 401 })
      // Checked before the timers run: the caller must have its error in hand before the sign-out
      // begins.
      expect(signOut).not.toHaveBeenCalled()
      await afterTimers()
      expect(signOut).toHaveBeenCalledOnce()
    },
  )

  // An `id` or `source_revision` marks these bodies as data whose `code` merely happens to be 401,
  // so they must not end the session.
  it.each([[{ id: 'f1', code: '401' }], [{ source_revision: 2, code: '401' }], ['not json']])(
    'hands on %j',
    async body => {
      gateway.faults.answer('GET models', 200, body)
      expect(await apiRequest('/api/models')).toEqual(body)
    },
  )
})

describe('a gateway that is slow, broken or gone', () => {
  it.each([
    ['cuts its reply', () => gateway.faults.loseReply('GET models')],
    ['hangs', () => gateway.faults.hang('GET models')],
    ['is gone', () => routeTestHost(undefined)],
  ])('fails as a network error when it %s', async (_, misbehave) => {
    // With a time-out of 300 the guard would fire only at 8300 ms, so even the hanging case must
    // end through the platform's own failure, as `NETWORK_ERROR`.
    misbehave()
    await expect(apiRequest('/api/models', { timeout: 300 })).rejects.toMatchObject({
      status: 0,
      code: 'NETWORK_ERROR',
    })
  })

  it('gives up by itself when the platform never calls back', async () => {
    // Must come before the call, or the guard would be set on the real clock. It fires at the
    // configured time-out plus the margin of 8000 ms, together 23,000 ms here.
    vi.useFakeTimers()
    platform.uni.request.mockImplementation(() => undefined as never)
    const failed = vi.fn()
    apiRequest('/api/models').catch(failed)
    await vi.advanceTimersByTimeAsync(22_999)
    expect(failed).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(failed.mock.calls[0][0]).toMatchObject({ status: 0, code: 'NETWORK_TIMEOUT' })
  })

  it('logs neither query nor credential', async () => {
    const log = vi.spyOn(console, 'log').mockImplementation(() => {})
    await apiRequest('/api/models?q=secret')
    expect(log.mock.calls[0][0]).toMatch(/^\[api-timing\] GET \/api\/models \d+ms HTTP 200$/)
    log.mockRestore()
  })
})

describe('the account of a call', () => {
  it.each([
    ['signs out', () => (credentialProvider.current = null)],
    ['is replaced', () => lendCredential(gateway, 1002)],
  ])('withholds a good reply when the user %s meanwhile', async (_, change) => {
    const held = gateway.faults.hold('GET models')
    const call = apiRequest('/api/models')
    // The change has to wait until the request has arrived. Made earlier, it would be caught by
    // the check before sending, and the one after the reply would go untested.
    await held.arrived
    change()
    held.release()
    await expect(call).rejects.toMatchObject({ code: 'AUTH_SESSION_CHANGED', message: '账号已切换，请重新操作' })
    await afterTimers()
    expect(signOut).not.toHaveBeenCalled()
  })

  // The first account is noted synchronously, inside the call itself. The switch on the next line
  // happens while the headers are awaited, so the check before sending stops the request.
  it('never goes out in the name of the next user', async () => {
    const call = apiRequest('/api/sessions', { method: 'POST', data: {} })
    lendCredential(gateway, 1002)
    await expect(call).rejects.toMatchObject({ code: 'AUTH_SESSION_CHANGED' })
    expect(gateway.log).toEqual([])
  })

  // The restore lends the credential before its promise settles, as it must: the waiting calls
  // read the account right after it.
  it('lets early calls wait for one restore of the session', async () => {
    credentialProvider.current = null
    const restore = vi.fn(() => afterTimers().then(() => lendCredential(gateway)))
    installAuthInitializer(restore)
    await Promise.all([apiRequest('/api/models'), apiRequest('/api/models'), apiRequest('/api/user/config')])
    expect(restore).toHaveBeenCalledOnce()
  })

  // The restore succeeds but leaves nobody signed in. All three refusals come before the sign-out
  // timer fires, so they share one run of the handler.
  it('refuses calls without a request when nobody was restored, and signs out once', async () => {
    credentialProvider.current = null
    installAuthInitializer(async () => {})
    const refusals = await Promise.all([1, 2, 3].map(() => apiRequest('/api/models').catch(error => error.code)))
    await afterTimers()
    expect(refusals).toEqual(['AUTH_REQUIRED', 'AUTH_REQUIRED', 'AUTH_REQUIRED'])
    expect(gateway.log).toEqual([])
    expect(signOut).toHaveBeenCalledOnce()
  })

  // The gate keeps the rejected promise, so the second call gets the same error without a new
  // attempt. Once a provider is set, the initializer is no longer asked and its old failure stops
  // mattering.
  it('repeats the failure of a restore until somebody signs in', async () => {
    credentialProvider.current = null
    const restore = vi.fn().mockRejectedValue(new Error('unreadable'))
    installAuthInitializer(restore)
    await expect(apiRequest('/api/models')).rejects.toThrow('unreadable')
    await expect(apiRequest('/api/models')).rejects.toThrow('unreadable')
    expect(restore).toHaveBeenCalledOnce()
    lendCredential(gateway)
    await expect(apiRequest('/api/models')).resolves.toHaveProperty('models')
  })
})
