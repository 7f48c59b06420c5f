/*
 * Plays the phone for one app. The `wx` calls work on state held in this closure, and the test
 * gets the same storage, toasts and clipboard to look into. Reads answer at once; a toast or
 * copied text is noted at once but answered later, through the sandbox.
 */
import { answer, type Callbacks } from './callbacks'
import { HEIGHT, MENU_BUTTON, PIXEL_RATIO, SAFE_AREA_INSETS, WIDTH, withEdges } from './phone'
import type { Sandbox } from './sandbox'

/** The phone around the mini-program: its measures, storage, colour scheme, clipboard and toasts. */
export function createDevice(sandbox: Sandbox, stored: Record<string, unknown>, colorScheme: 'light' | 'dark') {
  // The trip through JSON parts the stored value from the caller's object, so later changes to one
  // don't reach the other. A bare `undefined` throws here.
  const copy = (value: unknown) => JSON.parse(JSON.stringify(value))
  const storage = new Map<string, unknown>(Object.entries(copy(stored)))
  const toasts: string[] = []
  const clipboard: string[] = []
  // As a set, it calls a listener added twice only once; removal needs the same function.
  const themeListeners = new Set<(event: object) => void>()
  let theme = colorScheme

  const windowInfo = () => ({
    pixelRatio: PIXEL_RATIO,
    screenWidth: WIDTH,
    screenHeight: HEIGHT,
    windowWidth: WIDTH,
    windowHeight: HEIGHT,
    statusBarHeight: SAFE_AREA_INSETS.top,
    safeArea: withEdges({
      left: 0,
      top: SAFE_AREA_INSETS.top,
      width: WIDTH,
      height: HEIGHT - SAFE_AREA_INSETS.top - SAFE_AREA_INSETS.bottom,
    }),
  })
  const deviceInfo = () => ({ brand: 'iPhone', model: 'iPhone 14', system: 'iOS 17.0', platform: 'ios' })
  const appBaseInfo = () => ({ SDKVersion: '3.5.0', version: '8.0.50', language: 'zh_CN', theme })

  const calls = {
    getWindowInfo: windowInfo,
    getDeviceInfo: deviceInfo,
    getAppBaseInfo: appBaseInfo,
    getSystemInfoSync: () => ({ ...windowInfo(), ...deviceInfo(), ...appBaseInfo() }),
    getMenuButtonBoundingClientRect: () => withEdges(MENU_BUTTON),
    // A missing key reads as an empty string, and so does a stored null.
    getStorageSync: (key: string) => copy(storage.get(key) ?? ''),
    setStorageSync: (key: string, value: unknown) => void storage.set(key, copy(value)),
    removeStorageSync: (key: string) => void storage.delete(key),
    getStorageInfoSync: () => ({ keys: [...storage.keys()] }),
    onThemeChange: (listener: (event: object) => void) => void themeListeners.add(listener),
    offThemeChange: (listener: (event: object) => void) => void themeListeners.delete(listener),
    showToast(call: Callbacks & { title: string }) {
      toasts.push(call.title)
      answer(sandbox, call, { errMsg: 'showToast:ok' })
    },
    setClipboardData(call: Callbacks & { data: string }) {
      clipboard.push(call.data)
      answer(sandbox, call, { errMsg: 'setClipboardData:ok' })
    },
  }

  function setColorScheme(scheme: 'light' | 'dark') {
    // Set before the listeners run, so one that calls `getAppBaseInfo` already reads the new
    // scheme.
    theme = scheme
    for (const listener of themeListeners) listener({ theme })
  }

  return { calls, storage, toasts, clipboard, setColorScheme }
}
