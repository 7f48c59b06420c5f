import { answer, type Callbacks } from './callbacks'
import type { Sandbox } from './sandbox'

export interface Rectangle {
  left: number
  top: number
  width: number
  height: number
}

export interface DeviceOptions {
  colorScheme?: 'light' | 'dark'
  /** There is no layout: this says where an element lies. Without an answer the element counts as missing. */
  rectangleOf?: (selector: string) => Rectangle | undefined
}

const [WIDTH, HEIGHT] = [390, 844]

const withEdges = (box: Rectangle) => ({ ...box, right: box.left + box.width, bottom: box.top + box.height })

/** The phone around the mini-program: its measures, storage, colour scheme, clipboard and toasts. */
export function createDevice(sandbox: Sandbox, stored: Record<string, unknown>, options: DeviceOptions) {
  const copy = (value: unknown) => JSON.parse(JSON.stringify(value))
  const storage = new Map<string, unknown>(Object.entries(copy(stored)))
  const toasts: string[] = []
  const clipboard: string[] = []
  const themeListeners = new Set<(event: object) => void>()
  let theme = options.colorScheme ?? 'light'

  const windowInfo = () => ({
    pixelRatio: 3,
    screenWidth: WIDTH,
    screenHeight: HEIGHT,
    windowWidth: WIDTH,
    windowHeight: HEIGHT,
    statusBarHeight: 47,
    safeArea: withEdges({ left: 0, top: 47, width: WIDTH, height: HEIGHT - 47 - 34 }),
  })
  const deviceInfo = () => ({ brand: 'iPhone', model: 'iPhone 14', system: 'iOS 17.0', platform: 'ios' })
  const appBaseInfo = () => ({ SDKVersion: '3.5.0', version: '8.0.50', language: 'zh_CN', theme })

  function createSelectorQuery() {
    const steps: (() => unknown)[] = []
    const selection = (result: () => unknown) => {
      const measure = (callback?: unknown) => {
        steps.push(() => {
          if (typeof callback === 'function') callback(result())
          return result()
        })
        return query
      }
      return {
        boundingClientRect: measure,
        scrollOffset: measure,
        fields: (_: object, done?: unknown) => measure(done),
      }
    }
    const rectangle = (selector: string) => {
      const box = options.rectangleOf?.(selector)
      return box ? withEdges(box) : null
    }
    const query: object = {
      in: () => query,
      select: (selector: string) => selection(() => rectangle(selector)),
      selectAll: (selector: string) => selection(() => [rectangle(selector)].filter(Boolean)),
      exec(done?: (results: unknown[]) => void) {
        sandbox.later(() => {
          const results = steps.map(step => step())
          done?.(results)
        })
      },
    }
    return query
  }

  const calls = {
    getWindowInfo: windowInfo,
    getDeviceInfo: deviceInfo,
    getAppBaseInfo: appBaseInfo,
    getSystemInfoSync: () => ({ ...windowInfo(), ...deviceInfo(), ...appBaseInfo() }),
    getMenuButtonBoundingClientRect: () => withEdges({ left: 296, top: 51, width: 87, height: 32 }),
    createSelectorQuery,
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
    theme = scheme
    for (const listener of themeListeners) listener({ theme })
  }

  return { calls, storage, toasts, clipboard, setColorScheme }
}
