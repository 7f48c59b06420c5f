// @vitest-environment jsdom
import { platform, usePlatform } from '@test/support/fakePlatform'
import { sessionFor, useGateway } from '@test/support/gateway'
import { firePage } from '@test/support/pageHooks'
import { createPinia } from 'pinia'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { createApp, type App } from 'vue'
import { resetRelaunchGuard } from '@/platform/routes/routing'
import { apiRequest } from '@/services/api/http'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import { useAuthStore } from '@/stores/auth'
import { registerLogoutHook } from '@/stores/auth/logoutHooks'
import { useFontSizeStore } from '@/stores/fontSize'
import { useIosPrivacyPolicyStore } from '@/stores/iosPrivacyPolicy'
import { useLaunchStore } from '@/stores/launch'
import { useNextStore } from '@/stores/next'
import { useThemeStore } from '@/stores/theme'
import { keptMessagesStorageKey } from '@/stores/userStorage'
import { buildAppInstance } from './appBoot'
import { useAppLifecycle } from './useAppLifecycle'

const gateway = useGateway()
const HOME = '/pages/home/index'
const MAIN = '/pages-sub/next/index'
const SIGN_IN = '/pages/login/index'
const CONSENT_KEY = 'mirt.ios.privacy-policy.version'

let app: App

// Unmounting also ends the storage listener that the lifecycle hook has set, which would otherwise
// answer the events of the next test.
afterEach(() => {
  app.unmount()
  realtimeClient.clear()
  resetRelaunchGuard()
  vi.restoreAllMocks()
})

/** As on a device, the launch hook runs before the first page exists. */
function launchApp(path = HOME) {
  // The lifecycle hook is the component's setup, so mounting registers the launch and show hooks
  // that are fired by hand below.
  app = createApp({ setup: useAppLifecycle, render: () => null })
  // `app.use` makes the new Pinia the active one, which store calls without an argument fall back
  // to. No store state passes from one test to the next.
  buildAppInstance(app, createPinia()).app.mount(document.createElement('div'))
  // The launch options carry the path without its leading slash: "/pages/home/index" arrives as
  // "pages/home/index".
  firePage('launch', { path: path.slice(1) })
  firePage('show')
  platform.openPage(path)
}

/**
 * The default key is the one the browser tests use. The tests on a phone platform name
 * "mirt.app.credential" instead.
 */
function storeSession(key = 'mirt.auth.session') {
  platform.storage.set(key, sessionFor(gateway))
}

function pause(): Promise<void> {
  // Real time, long enough for zero-delay timers and settled promises to run. A test that expects
  // nothing to happen needs it, or it would pass before anything could.
  return new Promise(resolve => setTimeout(resolve, 20))
}

async function endSplash() {
  // `takeOverFromSplash` waits for this handoff before it chooses a page, and the pause lets that
  // choice come through.
  useLaunchStore().enterHandoff()
  await pause()
}

/** Replaces what show and hide set off by a list of it. */
function watchBackgroundWork(): string[] {
  // Call this after `launchApp`, because `useNextStore` needs the Pinia of the new app. The three
  // client methods are replaced and open no socket, while the persist action is only observed and
  // still runs.
  const steps: string[] = []
  vi.spyOn(realtimeClient, 'connect').mockImplementation(async () => void steps.push('connect'))
  vi.spyOn(realtimeClient, 'resume').mockImplementation(async () => void steps.push('resume'))
  vi.spyOn(realtimeClient, 'suspend').mockImplementation(() => void steps.push('suspend'))
  useNextStore().$onAction(({ name }) => name === 'persistWorkspace' && steps.push('persist'))
  return steps
}

describe('a start', () => {
  it('restores the session for a call that was made at once, and connects', async () => {
    storeSession()
    launchApp(MAIN)
    // Nothing waits for the start here. The uid in the header shows that the request itself was
    // held until the session was back.
    await apiRequest('/api/sessions')
    expect(gateway.requests('GET sessions')[0].headers.uid).toBe('1001')
    await vi.waitFor(() => expect(gateway.requests('POST mobile/realtime-ticket')).toHaveLength(1))
  })

  it('has theme, font size and splash in place before it connects', async () => {
    storeSession()
    platform.storage.set('mirt.ui.theme', 'dark').set('mirt.ui.font-size', 'lg')
    // Reads the three values at the very moment of the connect call; a look after the start would
    // not prove the order. The launch hook asks for the continuation before it restores them, but
    // a promise callback cannot run until the hook has returned.
    const seen = new Promise(resolve => {
      vi.spyOn(realtimeClient, 'connect').mockImplementation(async () =>
        resolve([document.documentElement.dataset.theme, useFontSizeStore().fontSize, useLaunchStore().state]),
      )
    })
    launchApp()
    expect(await seen).toEqual(['dark', 'lg', 'showing'])
  })

  it('ends on the sign-in page when the stored credential is broken', async () => {
    usePlatform('android')
    platform.storage.set('mirt.app.credential', 'garbage')
    launchApp()
    const steps = watchBackgroundWork()
    await endSplash()
    // The empty list matters as much as the page: without a usable session nothing may connect.
    expect([platform.navigations.map(call => call.url), steps]).toEqual([[SIGN_IN], []])
  })

  it('only completes the splash when the home page has left already', async () => {
    launchApp('/pages-sub/login/account')
    // Nobody is signed in, but the user is on a sign-in page already. The redirect therefore
    // declines, and `takeOverFromSplash` reports the page as ready instead.
    await endSplash()
    expect([platform.navigations, useLaunchStore().state]).toEqual([[], 'complete'])
  })
})

describe('a rejected credential', () => {
  it('ends the session once, however many calls fail together', async () => {
    // Keeps the realtime connection out of the way, so that only the eight calls below meet the
    // revoked token.
    vi.spyOn(realtimeClient, 'connect').mockResolvedValue()
    storeSession()
    launchApp(MAIN)
    const clearUserState = vi.fn()
    registerLogoutHook('watcher', clearUserState)
    gateway.accounts.revokeTokens()

    const calls = await Promise.allSettled(Array.from({ length: 8 }, () => apiRequest('/api/sessions')))
    await pause()

    expect(calls.filter(call => call.status === 'fulfilled')).toEqual([])
    // Once the session is gone, the failure handler no longer finds the rejected token to be its
    // own, so a later failure signs nobody out a second time.
    expect(clearUserState).toHaveBeenCalledOnce()
    expect(platform.navigations.map(call => call.url)).toEqual([SIGN_IN])
    expect([useAuthStore().status, platform.storage.has('mirt.auth.session')]).toEqual(['anonymous', false])
  })

  it('ends it even when signing out fails', async () => {
    storeSession()
    // The stored token is dead before the launch, so the start runs into the rejection without any
    // call from the test.
    gateway.accounts.revokeTokens()
    launchApp(MAIN)
    vi.spyOn(realtimeClient, 'clear').mockImplementation(() => {
      throw new Error('stuck')
    })
    await vi.waitFor(() => expect(platform.navigations).toMatchObject([{ url: SIGN_IN }]))
    expect(useAuthStore().session).toBeNull()
    // `afterEach` calls `clear` before it restores the mocks. Left in place, this one would throw
    // there and keep the remaining cleanup from running.
    vi.mocked(realtimeClient.clear).mockRestore()
  })

  it('during a sign-in leaves the page the time to read the error', async () => {
    launchApp('/pages-sub/login/account')
    // Lets the sign-in fail at the user info, with a 401 that also counts as a rejected
    // credential.
    gateway.faults.answer('GET /velmoApi/user/info', 401, { code: '401', message: '登录已失效' })
    await useAuthStore().login('h5', { phone: '13800138000', password: 'Passw0rd!' })
    expect(useAuthStore().error?.status).toBe(401)
    await pause()
    // A navigation would replace the page that shows the error.
    expect(platform.navigations).toEqual([])
  })
})

describe('when another browser tab', () => {
  const KEY = 'mirt.auth.session'

  // Each row gives what the other tab leaves in the storage and whether the session here goes on.
  // It goes on only with a newer session of the same user.
  it.each([
    ['signs out', () => undefined, false],
    ['signs another user in', () => sessionFor(gateway, 1002), false],
    ['signs the same user in anew', () => sessionFor(gateway), true],
  ])('%s, the session here follows', async (_, signIn, goesOn) => {
    storeSession()
    launchApp(MAIN)
    await pause()
    const stored = signIn()
    if (stored) platform.storage.set(KEY, stored)
    else platform.storage.delete(KEY)

    // A browser sends this event only to the other tabs, never to the one that wrote, so the test
    // has to send it itself. The checks follow without a pause because the listener does its work
    // synchronously.
    window.dispatchEvent(new StorageEvent('storage', { key: KEY }))
    expect(useAuthStore().session).toEqual(goesOn ? stored : null)
    // A tab that ends its own session must leave the stored one alone, since that belongs to the
    // other tab.
    expect(platform.storage.get(KEY)).toEqual(stored)
    expect(platform.navigations.map(call => call.url)).toEqual(goesOn ? [] : [SIGN_IN])
  })

  it.each([
    ['is told of later', false],
    ['has just been told of', true],
  ])('has signed in anew, which this one %s, a rejected older token ends nothing', async (_, isTold) => {
    storeSession()
    launchApp(MAIN)
    await expect.poll(() => realtimeClient.state).toBe('connected')
    // The order counts: the old token is revoked first, and the session stored after it has a
    // valid one. This tab still holds the old token.
    gateway.accounts.revokeTokens()
    storeSession()

    gateway.realtime.closeAll(4401)
    await expect(apiRequest('/api/sessions')).rejects.toThrow()
    if (isTold) window.dispatchEvent(new StorageEvent('storage', { key: KEY }))
    await pause()
    // The failure handler follows the stored session before it compares tokens. The rejected token
    // then differs from the current one, so nobody is signed out, and the next call succeeds with
    // the new token.
    expect([useAuthStore().status, platform.storage.has(KEY)]).toEqual(['authenticated', true])
    await apiRequest('/api/sessions')
    await expect.poll(() => realtimeClient.state).toBe('connected')
  })

  it.each([
    ['finds the session expired, what the user has stored stays', 'requireNewSignIn', true],
    ['signs out, nothing stays, though this one has written since', 'logout', false],
  ] as const)('%s', async (_, end, isKept) => {
    storeSession()
    launchApp(MAIN)
    await pause()
    // A second Pinia plays the other tab: it has an auth store of its own over the same storage.
    const other = useAuthStore(createPinia())
    await other.restore()
    await other[end]()
    const key = keptMessagesStorageKey('1001')
    // Written after the other tab has finished, so its own cleanup cannot have caught this. Only
    // this tab can remove it, when it hears of the sign-out.
    platform.storage.set(key, ['一条消息'])

    window.dispatchEvent(new StorageEvent('storage', { key: KEY }))
    expect([useAuthStore().session, platform.storage.has(key)]).toEqual([null, isKept])
  })

  it.each([
    ['is told', () => window.dispatchEvent(new StorageEvent('storage', { key: KEY }))],
    ['is reloaded', () => useAuthStore(createPinia()).restore()],
  ])('signs out, nothing stays in one whose session had run out, once it %s', async (_, hear) => {
    storeSession()
    launchApp(MAIN)
    await pause()
    useAuthStore().requireNewSignIn()
    // An expired session leaves the user's id behind in the tab's `sessionStorage`. That storage
    // outlives a reload, which is why a fresh store in the second row still finds the id and can
    // clean up.
    expect(Object.values(sessionStorage)).toContain('1001')
    // The same user has signed in there, and out.
    platform.storage.clear()

    await hear()
    expect({ ...sessionStorage }).toEqual({})
  })

  it('has signed out while the browser kept this page for the way back, the session here ends on return', async () => {
    storeSession()
    launchApp(MAIN)
    await pause()
    // No storage event is sent this time. The page has to look at the storage again when
    // `pageshow` reports that it came back from the browser's cache.
    platform.storage.delete(KEY)
    window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }))
    expect(useAuthStore().session).toBeNull()
  })

  it.each([
    ['a call', () => apiRequest('/api/sessions')],
    ['a refused sign-in', () => useAuthStore().login('h5', { phone: '13800138000', password: 'Passw0rd!' })],
  ])('has signed in and nobody here, %s ends nothing there', async (_, fail) => {
    launchApp('/pages-sub/login/account')
    await pause()
    // Stored only after the start has found nobody signed in, so this session is the other tab's
    // alone.
    storeSession()
    gateway.faults.answer('GET /velmoApi/user/info', 401, { code: '401', message: '登录已失效' })
    await fail().catch(() => {})
    await pause()
    // The failure neither makes this tab take over the other's session nor deletes it from the
    // storage.
    expect([useAuthStore().session, platform.storage.has(KEY)]).toEqual([null, true])
  })
})

// The login below signs in user 1001. Messages kept under that id stay, and those under 1002 go,
// though no session of 1002 was ever open here.
it.each([
  ['keeps what the same user has stored', 1001, true],
  ['removes what another user had stored, whose session is long gone', 1002, false],
])('a sign-in %s', async (_, userBefore, isKept) => {
  launchApp(MAIN)
  await pause()
  const key = keptMessagesStorageKey(String(userBefore))
  platform.storage.set(key, ['一条消息'])
  await useAuthStore().login('h5', { phone: '13800138000', password: 'Passw0rd!' })
  expect([useAuthStore().session?.user.id, platform.storage.has(key)]).toEqual([1001, isKept])
})

describe('the iOS consent', () => {
  it('holds everything back until it is given', async () => {
    usePlatform('ios')
    storeSession('mirt.app.credential')
    launchApp(MAIN)
    const steps = watchBackgroundWork()
    await endSplash()
    firePage('hide')
    firePage('show')
    // The empty gateway log is the strict part: before the consent not a single request goes out,
    // not even to restore the stored session.
    expect([useAuthStore().status, steps, gateway.log]).toEqual(['anonymous', [], []])
    // The start was on the main page, but only the home page asks for the consent.
    expect(platform.navigations).toEqual([{ call: 'reLaunch', url: HOME, animationType: 'none' }])

    useIosPrivacyPolicyStore().accept()
    await pause()
    // There is a connect but no resume. The hide and show above never reached the foreground
    // tracker, which has counted the app as shown all along.
    expect([steps, platform.storage.get(CONSENT_KEY)]).toEqual([['connect'], 1])
    expect(platform.navigations.slice(1)).toEqual([{ call: 'reLaunch', url: MAIN, animationType: 'none' }])
  })

  it('leads a signed-out user from the home page to the sign-in page', async () => {
    usePlatform('ios')
    launchApp()
    await endSplash()
    useIosPrivacyPolicyStore().accept()
    await pause()
    // The start was on the home page already, so no relaunch for the consent comes before this
    // one.
    expect(platform.navigations).toEqual([{ call: 'reLaunch', url: SIGN_IN, animationType: 'slide-in-right' }])
  })

  // Only the number 1 counts as consent on iOS, not the text "1". Android needs none, even with
  // nothing stored.
  it.each([
    ['ios', 1, false],
    ['ios', '1', true],
    ['android', undefined, false],
  ] as const)('on %s with %j stored is pending: %s', async (kind, stored, isPending) => {
    usePlatform(kind)
    platform.storage.set(CONSENT_KEY, stored)
    launchApp()
    await pause()
    expect(useIosPrivacyPolicyStore().isPending()).toBe(isPending)
  })
})

it.each([
  ['weixin', ['persist', 'suspend', 'resume']],
  ['web', ['persist', 'resume']],
] as const)('on %s repeated hides and shows come to %j', async (kind, expected) => {
  usePlatform(kind)
  launchApp()
  const steps = watchBackgroundWork()
  await pause()
  // The tracker starts as shown, so the first show does nothing. The first hide persists, and on a
  // phone platform suspends; the second is dropped. The next show resumes, and the last is
  // dropped.
  for (const hook of ['show', 'hide', 'hide', 'show', 'show'] as const) firePage(hook)
  expect(steps).toEqual(expected)
})

it('listens for a new version of the mini-program', async () => {
  const onUpdateReady = vi.fn()
  usePlatform('weixin')
  // Has to be in place before the launch, because the show hook asks for the update manager at
  // once.
  Object.assign(platform.uni, { getUpdateManager: () => ({ onUpdateReady }) })
  launchApp()
  await pause()
  expect(onUpdateReady).toHaveBeenCalledOnce()
})

it("follows the device's colour scheme only for a user who chose that", async () => {
  const onThemeChange = vi.fn()
  platform.uni.onThemeChange = onThemeChange
  launchApp()
  await pause()
  // The function that the app registered at launch; calling it plays a change of the device's
  // scheme.
  const report = onThemeChange.mock.calls[0][0]

  report({ theme: 'dark' })
  expect(document.documentElement.dataset.theme).toBe('light')
  // No new report is needed: the dark scheme was remembered while it was not followed, and
  // choosing "system" applies it at once.
  useThemeStore().setPreference('system')
  expect(document.documentElement.dataset.theme).toBe('dark')
  report({ theme: 'light' })
  expect(document.documentElement.dataset.theme).toBe('light')
})
