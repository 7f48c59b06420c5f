import { platform, usePlatform } from '@test/support/fakePlatform'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { pageThemeStyle, useThemeStore } from './theme'

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

it.each([
  [undefined, 'light'],
  ['sepia', 'light'],
  ['system', 'dark'],
  ['dark', 'dark'],
])('with %s stored, starts %s on a dark device', (stored, expected) => {
  platform.systemInfo.theme = 'dark'
  platform.storage.set('mirt.ui.theme', stored)
  useThemeStore().restore()
  expect(useThemeStore().resolved).toBe(expected)
})

it('keeps a choice and ignores an unknown one', () => {
  const style = pageThemeStyle()
  useThemeStore().setPreference('dark')
  useThemeStore().setPreference('sepia')
  expect(platform.storage.get('mirt.ui.theme')).toBe('dark')
  expect(style.value).toContain('background-color: #090909')
})

describe('in the Android app', () => {
  function installAndroid() {
    const statusBarStyles: string[] = []
    const decorView: Record<string, unknown> = {}
    const create = vi.fn()
    const plus = {
      os: { name: 'Android' },
      navigator: { setStatusBarStyle: (style: string) => statusBarStyles.push(style) },
      webview: { create },
      android: {
        runtimeMainActivity: () => ({}),
        invoke(target: unknown, method: string, argument: unknown) {
          // An old Android, whose bridge cannot parse colours either.
          if (method === 'setNavigationBarContrastEnforced' || method === 'parseColor')
            throw new Error('no such method')
          if (method === 'getSystemUiVisibility') return 0x2000
          if (target === decorView) decorView[method] = argument
          return method === 'getDecorView' ? decorView : {}
        },
      },
    }
    usePlatform('android')
    Object.assign(globalThis, { plus })
    return { statusBarStyles, decorView, create, plus }
  }

  it('repeats only the latest theme', () => {
    const { statusBarStyles } = installAndroid()
    useThemeStore().setPreference('dark')
    vi.advanceTimersByTime(300)
    useThemeStore().setPreference('light')
    vi.advanceTimersByTime(399)
    expect(statusBarStyles).toEqual(['light', 'dark'])
    vi.advanceTimersByTime(1)
    expect(statusBarStyles).toEqual(['light', 'dark', 'dark'])
  })

  it('paints the window, the open pages and those to come', () => {
    const { decorView, create, plus } = installAndroid()
    const setStyle = vi.fn()
    platform.openPage('/pages/home/index')
    Object.assign(platform.pages[0], { $getAppWebview: () => ({ setStyle }) })

    useThemeStore().setPreference('dark')
    const wrapped = plus.webview.create
    useThemeStore().apply()
    plus.webview.create('page.html', '2', { top: 0 })

    expect(decorView).toEqual({ setSystemUiVisibility: 0x2700, setBackgroundColor: -16185079 })
    expect(setStyle).toHaveBeenLastCalledWith({ background: '#090909' })
    expect(plus.webview.create).toBe(wrapped)
    expect(create.mock.calls[0][2]).toEqual({ top: 0, background: '#090909' })
  })
})
