/*
 * Checks how the platform layer copes with odd settings, failing system calls and differing
 * runtimes. Each test arranges the fake `uni` or stubs a global, then calls the real functions.
 * The common demand is a usable answer where the system throws or says nothing: a default, null or
 * false.
 */
import { platform, usePlatform } from '@test/support/fakePlatform'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { makeAppConfig } from './config'
import { showSystemConfirm, showSystemPrompt } from './feedback'
import { currentPlatform, isAndroidApp, isAppPlatform, isH5Platform, isIosApp } from './probes'
import { readStorage, removeStorage, writeStorage } from './storage'

// Removes the stubbed `uni`, `plus` and `localStorage`, which would otherwise change what later
// tests detect.
afterEach(() => void vi.unstubAllGlobals())

function fail(): never {
  throw new Error('broken')
}

describe('configuration', () => {
  // Only the exact text 'real' selects real mode. Time-outs that are zero or no number fall back
  // to 10000. One trailing slash is removed, not all: "x//" becomes "x/". Settings left out become
  // empty addresses.
  it.each([
    [{ dataMode: 'real' }, { dataMode: 'real', locale: 'zh-CN' }],
    [{ dataMode: 'REAL' }, { dataMode: 'mock' }],
    [{ timeout: '15000' }, { timeout: 15000 }],
    [{ timeout: '0' }, { timeout: 10000 }],
    [{ timeout: 'soon' }, { timeout: 10000 }],
    [{ apiBaseUrl: 'https://a.invalid/x//' }, { apiBaseUrl: 'https://a.invalid/x/', wsUrl: '' }],
  ])('reads %j', (settings, expected) => {
    expect(makeAppConfig(settings)).toMatchObject(expected)
  })
})

describe('storage', () => {
  // 0 and false must not be taken for missing, and '1' must not come back as a number.
  it.each([0, false, '1', { a: [1] }])('gives %j back with its type', value => {
    writeStorage('key', value)
    expect(readStorage('key')).toEqual(value)
    removeStorage('key')
    expect(readStorage('key')).toBeNull()
  })

  it('never throws', () => {
    Object.assign(platform.uni, { getStorageSync: fail, setStorageSync: fail, removeStorageSync: fail })
    writeStorage('key', 1)
    removeStorage('key')
    expect(readStorage('key')).toBeNull()
  })

  it("falls back to the browser's storage", () => {
    const texts = new Map(Object.entries({ plain: 'not json', nothing: 'null' }))
    // An empty `uni` has no storage calls, which leaves the browser's storage.
    vi.stubGlobal('uni', {})
    // Map methods need their receiver, hence the bind.
    vi.stubGlobal('localStorage', { getItem: (key: string) => texts.get(key) ?? null, setItem: texts.set.bind(texts) })
    writeStorage('record', { a: 1 })
    writeStorage('formless', undefined)

    // Text that is not JSON comes back as it is, while a stored "null" reads like a missing key.
    expect(['record', 'plain', 'nothing', 'missing'].map(readStorage)).toEqual([{ a: 1 }, 'not json', null, null])
    // undefined has no JSON form, so no entry may appear for it.
    expect(texts.has('formless')).toBe(false)
  })
})

describe('probes', () => {
  it.each([
    ['web', 'web', false, false],
    ['weixin', 'mp-weixin', false, false],
    ['android', 'app', true, false],
    ['ios', 'app', false, true],
  ] as const)('recognise %s', (kind, id, android, ios) => {
    usePlatform(kind)
    expect([currentPlatform(), isAndroidApp(), isIosApp()]).toEqual([id, android, ios])
  })

  it('believe the native runtime before the system information', () => {
    usePlatform('android')
    // The fake system still says Android, so only `plus` can yield iOS here; its name is padded
    // and in mixed case on purpose.
    vi.stubGlobal('plus', { os: { name: ' iOS ' } })
    expect([isAndroidApp(), isIosApp()]).toEqual([false, true])
  })

  it('go by the id alone when the system tells nothing', () => {
    platform.uni.getSystemInfoSync.mockImplementation(fail)
    // A bare 'app' does not tell which system it runs on, so it is not taken for iOS.
    expect(['app-ios', 'app'].map(id => isIosApp(id))).toEqual([true, false])
    // 'apple' shows that beginning with "app" is not enough.
    expect([' App-Plus ', 'apple'].map(id => isAppPlatform(id))).toEqual([true, false])
    expect(isH5Platform(' Mobile-H5 ')).toBe(true)
  })
})

describe('the system modal', () => {
  it('gives the answer, the entered text untouched', async () => {
    // The spaces around the text have to survive, as trimming is left to the caller.
    platform.uni.showModal.mockImplementation(({ success }) => success?.({ confirm: true, content: ' 名字 ' }))
    expect(await showSystemConfirm({ title: '删除', danger: true, cancellable: false })).toBe(true)
    expect(platform.uni.showModal.mock.calls[0][0]).toMatchObject({ confirmColor: '#D84A5F', showCancel: false })
    expect(await showSystemPrompt({ title: '重命名' })).toBe(' 名字 ')
  })

  it('counts as cancelled when it cannot be shown', async () => {
    // Two ways to fail, used up in order: the confirmation gets the fail callback, the prompt a
    // call that throws.
    platform.uni.showModal.mockImplementationOnce(options => options.fail?.({})).mockImplementationOnce(fail)
    expect(await showSystemConfirm({ title: '删除' })).toBe(false)
    expect(await showSystemPrompt({ title: '重命名' })).toBeNull()
  })
})
