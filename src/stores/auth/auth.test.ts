/*
 * Exercises the auth store against a fake platform and a fake gateway, from sign-in through
 * restoring to sign-out. Platform storage outlives a store, so calling startApp again within a
 * test plays an app restart. The realtime lifecycle and the 'next' logout hook are replaced by
 * mocks before each test, which lets the tests count starts, stops and clean-ups.
 */
import { platform, usePlatform } from '@test/support/fakePlatform'
import { sessionFor, useGateway } from '@test/support/gateway'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AppConfig } from '@/platform/config'
import { H5AuthAdapter, MockAuthAdapter } from '@/services/api/account/adapters'
import { credentialHeaders } from '@/services/api/http'
import { useAuthStore } from '.'
import { registerLogoutHook, runLogoutHooks } from './logoutHooks'
import { realtimeLifecycle } from './realtimeLifecycle'

const gateway = useGateway()
const account = { phone: '13800138000', password: 'Passw0rd!' }
const KEYS = { web: 'mirt.auth.session', weixin: 'mirt.auth.session.real.weapp', android: 'mirt.app.credential' }
const clearUserState = vi.fn()

beforeEach(() => {
  // The shared object is changed in place, so code that imported it sees the mocks. Fresh ones
  // here also undo the failing start or stop that some tests assign.
  Object.assign(realtimeLifecycle, { start: vi.fn(), stop: vi.fn() })
  registerLogoutHook('next', clearUserState.mockReset())
})
afterEach(() => {
  vi.restoreAllMocks()
  // The demo test switches this setting, and restoreAllMocks does not undo a plain assignment.
  Object.assign(AppConfig, { dataMode: 'real' })
})

function fail(): never {
  throw new Error('broken')
}

async function startApp() {
  // A new Pinia gives a store without memory of the previous one, so what restore() finds must
  // come from storage.
  const auth = useAuthStore(createPinia())
  await auth.restore()
  return auth
}

async function signIn() {
  const auth = await startApp()
  await auth.login(undefined, account)
  return auth
}

it.each(['web', 'weixin', 'android'] as const)('on %s a session lasts from sign-in to sign-out', async kind => {
  usePlatform(kind)
  const first = await signIn()
  first.updateSessionUser({ id: 1001, name: '新昵称', avatar: null })
  expect([...platform.storage.keys()]).toEqual([KEYS[kind]])
  expect(realtimeLifecycle.start).toHaveBeenCalledOnce()

  // The log length is compared after the restart to show that restoring a stored session sends no
  // request. The changed name in the restored session shows that updateSessionUser also wrote to
  // storage.
  const callsBefore = gateway.log.length
  const auth = await startApp()
  expect(auth).toMatchObject({ status: 'authenticated', session: { user: { name: '新昵称' } } })
  expect(credentialHeaders()).toMatchObject({ Authorization: first.session?.accessToken, uid: '1001' })
  expect(gateway.log).toHaveLength(callsBefore)

  platform.storage.set('mirt.workspace.v1', {})
  await auth.logout()
  // An update that arrives after sign-out must not bring the session back, in the store or in
  // storage.
  auth.updateSessionUser({ id: 1001, name: '迟到', avatar: null })
  expect(auth).toMatchObject({ status: 'anonymous', session: null, currentAdapter: null })
  expect(platform.storage.size).toBe(0)
  expect(credentialHeaders()).not.toHaveProperty('Authorization')
  expect(realtimeLifecycle.stop).toHaveBeenCalledOnce()
  expect(clearUserState).toHaveBeenCalledTimes(2)
})

describe('signing in', () => {
  it('when refused, leaves nobody signed in and the stored session for the next start', async () => {
    const auth = await signIn()
    const signingIn = auth.login('h5', { ...account, password: 'wrong' })
    // Checked before awaiting: the old session leaves the store as soon as the attempt begins, not
    // when the refusal arrives.
    expect(auth).toMatchObject({ status: 'authenticating', session: null })
    await signingIn
    expect(auth).toMatchObject({ status: 'error', session: null, error: { code: '1001', message: '账号或密码错误' } })
    // The refusal left the stored record alone, so a restart signs the earlier user in again.
    expect((await startApp()).status).toBe('authenticated')
  })

  it('names the step of an unexpected failure', async () => {
    // The spaces around the message show that it is trimmed before the name of the failed step is
    // put in front.
    vi.spyOn(H5AuthAdapter, 'login').mockRejectedValue(new Error(' broken '))
    expect((await signIn()).error).toMatchObject({ status: 0, code: 'AUTH_ERROR', message: '请求登录接口失败：broken' })
  })

  it('fails when the native app cannot keep the credential', async () => {
    usePlatform('android')
    platform.uni.setStorageSync.mockImplementation(fail)
    expect(await signIn()).toMatchObject({
      status: 'error',
      session: null,
      error: { code: 'APP_STORAGE_WRITE_FAILED' },
    })
  })

  it('does not depend on the realtime connection', async () => {
    // Being async, this start rejects instead of throwing at the call; sign-in must succeed all
    // the same.
    realtimeLifecycle.start = async () => fail()
    expect((await signIn()).status).toBe('authenticated')
  })

  it('is refused untouched while the iOS consent is pending', async () => {
    usePlatform('ios')
    // The refusal is a rejected promise, not an error status: the store stays anonymous, no
    // request is sent and the logout hook does not run.
    const auth = useAuthStore(createPinia())
    await expect(auth.login('app', account)).rejects.toMatchObject({
      status: 403,
      code: 'IOS_PRIVACY_CONSENT_REQUIRED',
    })
    expect([auth.status, gateway.log, clearUserState.mock.calls]).toEqual(['anonymous', [], []])
  })
})

describe('restoring', () => {
  // The blank name is what makes this record unusable.
  const nameless = { accessToken: 'token', refreshToken: null, user: { id: 7, name: ' ', avatar: null } }

  // Records are functions so that they are built inside the test, after the platform is chosen. A
  // row without a code expects a quiet anonymous start; on android, malformed records must report
  // an error, while a demo session disappears quietly. Storage ends up empty in each case.
  it.each<[keyof typeof KEYS, () => unknown, string | undefined]>([
    ['web', () => nameless, undefined],
    ['web', () => MockAuthAdapter.login(), undefined],
    ['weixin', () => ({ version: 2, platform: 'weapp', session: sessionFor(gateway) }), undefined],
    ['weixin', async () => ({ version: 1, platform: 'weapp', session: await MockAuthAdapter.login() }), undefined],
    ['android', () => MockAuthAdapter.login(), undefined],
    ['android', () => nameless, 'APP_STORAGE_INVALID_VALUE'],
    ['android', () => 'garbage', 'APP_STORAGE_INVALID_VALUE'],
  ])('on %s removes unusable record %#', async (kind, record, errorCode) => {
    usePlatform(kind)
    platform.storage.set(KEYS[kind], await record())
    const auth = await startApp()
    expect([auth.status, auth.error?.code, auth.session]).toEqual([errorCode ? 'error' : 'anonymous', errorCode, null])
    expect(platform.storage.size).toBe(0)
  })

  it('keeps a credential that only could not be read', async () => {
    usePlatform('android')
    platform.storage.set(KEYS.android, sessionFor(gateway))
    // Just the first read fails. The second start succeeds only if the failed one left the
    // credential in place, unlike the invalid records above.
    platform.uni.getStorageSync.mockImplementationOnce(fail)
    expect((await startApp()).error?.code).toBe('APP_STORAGE_READ_FAILED')
    expect((await startApp()).status).toBe('authenticated')
  })

  it("in the mini-program drops a session in the browser's form", async () => {
    usePlatform('weixin')
    // The valid session sits under the web key, so this checks that the mini-program neither
    // adopts it nor leaves it behind.
    platform.storage.set(KEYS.web, sessionFor(gateway))
    expect([(await startApp()).status, platform.storage.size]).toEqual(['anonymous', 0])
  })

  it('brings the demo session back in a demo build', async () => {
    Object.assign(AppConfig, { dataMode: 'mock' })
    await signIn()
    expect(await startApp()).toMatchObject({ currentAdapter: 'mock', session: { user: { name: 'MIRT Demo' } } })
    expect(realtimeLifecycle.start).not.toHaveBeenCalled()
  })
})

describe('signing out', () => {
  it('keeps the session when the realtime client will not stop, unless forced to end it', async () => {
    const auth = await signIn()
    // This stop throws at once. An ordinary logout gives up and stays authenticated, whereas
    // forceLogout ends the session and clears storage with the same stop still failing.
    realtimeLifecycle.stop = fail
    await expect(auth.logout()).rejects.toMatchObject({ code: 'REALTIME_STOP_FAILED' })
    expect(auth.status).toBe('authenticated')
    auth.forceLogout()
    expect([auth.status, auth.error, platform.storage.size]).toEqual(['anonymous', null, 0])
  })

  it('ends the session and says so when the credential cannot be removed', async () => {
    usePlatform('android')
    const auth = await signIn()
    platform.storage.set('mirt.workspace.v1', {})
    // Removal fails for the credential key alone, so the test can tell that the workspace entry is
    // still cleared. The session ends in memory although the credential stays in storage.
    platform.uni.removeStorageSync.mockImplementation(key =>
      key === KEYS.android ? fail() : void platform.storage.delete(key),
    )
    await expect(auth.logout()).rejects.toMatchObject({ status: 500, code: 'APP_STORAGE_CLEAR_FAILED' })
    expect(auth).toMatchObject({ status: 'error', session: null })
    expect([...platform.storage.keys()]).toEqual([KEYS.android])
  })

  it('ends the uploads before the conversation, whoever registered first', () => {
    const ran: string[] = []
    // 'next' is registered twice but runs once, because a later registration under the same name
    // replaces the earlier one. The expected order differs from the order of registration.
    for (const name of ['next', 'next-composer-uploads', 'next-files', 'next'])
      registerLogoutHook(name, () => ran.push(name))
    runLogoutHooks()
    expect(ran).toEqual(['next-files', 'next-composer-uploads', 'next'])
  })
})
