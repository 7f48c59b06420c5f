/*
 * Drives the navigation wrappers and the sign-in redirect against a fake platform, then compares
 * the page changes it recorded with the expected ones. Transition events and caller callbacks go
 * into one shared list, so their relative order can be checked too. The relaunch guard outlives a
 * successful relaunch, so it is cleared before each test.
 */
import { platform } from '@test/support/fakePlatform'
import { beforeEach, describe, expect, it } from 'vitest'
import { navigateBack, navigateTo, reLaunch, setTransitionListener } from './navigation'
import { LoginPagePath, redirectToLoginIfNeeded, relaunchTo, resetRelaunchGuard } from './routing'

let transitions: string[]

beforeEach(() => {
  resetRelaunchGuard()
  transitions = []
  setTransitionListener({ begin: target => transitions.push(target), complete: () => transitions.push('completed') })
})

function fail(): never {
  throw new Error('broken')
}

describe('a page change', () => {
  it('ends its transition once, before the caller hears of it', async () => {
    navigateTo({ url: '/a', success: () => transitions.push('success'), complete: () => transitions.push('complete') })
    await Promise.resolve()
    expect(transitions).toEqual(['/a', 'completed', 'success', 'complete'])
  })

  it('slides unless told otherwise', () => {
    navigateTo({ url: '/a' })
    navigateBack()
    reLaunch({ url: '/b', animationType: 'none' })
    expect(platform.navigations.map(call => call.animationType)).toEqual(['slide-in-right', 'slide-out-right', 'none'])
    // No 'completed' here: the fake answers after the synchronous code, and this test does not
    // wait for it.
    expect(transitions).toEqual(['/a', '__back__', '/b'])
  })

  it('ends its transition when the platform throws', () => {
    platform.uni.navigateTo.mockImplementation(fail)
    expect(() => navigateTo({ url: '/a' })).toThrow('broken')
    expect(transitions).toEqual(['/a', 'completed'])
  })
})

describe('relaunchTo', () => {
  it('relaunches once until the guard is reset', async () => {
    // The second call is dropped but still answers true, since a page change is already under way.
    expect([relaunchTo('/a'), relaunchTo('/b')]).toEqual([true, true])
    await Promise.resolve()
    // Dropped as well: success leaves the guard set, and only the reset lets '/d' through.
    relaunchTo('/c')
    resetRelaunchGuard()
    relaunchTo('/d')
    expect(platform.navigations.map(call => call.url)).toEqual(['/a', '/d'])
  })

  it('redirects when the relaunch fails', () => {
    // The replaced call records nothing, so only the redirect shows up. That redirect keeps the
    // guard set, which drops '/b'.
    platform.uni.reLaunch.mockImplementationOnce(options => options?.fail?.({}))
    relaunchTo('/a')
    relaunchTo('/b')
    expect(platform.navigations).toMatchObject([{ call: 'redirectTo', url: '/a' }])
  })

  // A reported failure comes after the call was issued, hence true; a throw from both calls gives
  // false. Either way the guard is cleared.
  it.each([
    ['report failure', (options?: { fail?(failure: object): void }) => options?.fail?.({}), true],
    ['throw', fail, false],
  ])('may be tried again when both calls %s', (_, call, wasIssued) => {
    platform.uni.reLaunch.mockImplementationOnce(call)
    platform.uni.redirectTo.mockImplementationOnce(call)
    expect(relaunchTo('/a')).toBe(wasIssued)
    relaunchTo('/b')
    expect(platform.navigations).toMatchObject([{ call: 'reLaunch', url: '/b' }])
  })
})

// Without a page the route is null, which stops the redirect unless it is forced.
it.each([
  { page: '/pages-sub/next/index', redirects: true },
  { page: '/pages-sub/next/index', status: 'authenticated', redirects: false },
  { page: '/pages-sub/next/index', platformId: 'mp-alipay', redirects: false },
  { page: '/pages-sub/login/forgot', redirects: false },
  { redirects: false },
  { force: true, redirects: true },
])('sends to the sign-in page or not: %j', ({ page, status = 'anonymous', platformId = 'web', force, redirects }) => {
  platform.systemInfo.uniPlatform = platformId
  if (page) platform.openPage(page)
  expect(redirectToLoginIfNeeded(status, { forceWhenRouteUnknown: force })).toBe(redirects)
  expect(platform.navigations.map(call => call.url)).toEqual(redirects ? [LoginPagePath] : [])
})
