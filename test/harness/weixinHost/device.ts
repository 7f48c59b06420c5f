import { answer, type Callbacks } from './callbacks'
import { createRecordingCanvas } from './canvas'
import type { Sandbox } from './sandbox'

interface Rectangle {
  left: number
  top: number
  width: number
  height: number
}

export interface DeviceOptions {
  colorScheme?: 'light' | 'dark'
  /** There is no layout: this says where an element lies. Without an answer it counts as missing, unless it is a chart. */
  rectangleOf?: (selector: string) => Rectangle | undefined
}

const [WIDTH, HEIGHT] = [390, 844]

const CHART_SELECTOR = /^#(chart-canvas-|uni-chart|research-viewport-)/
const CHART_BOX = { left: 16, top: 100, width: 358, height: 280 }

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

  const canvasCalls: unknown[][] = []

  function rectangle(selector: string) {
    const box = options.rectangleOf?.(selector) ?? (CHART_SELECTOR.test(selector) ? CHART_BOX : undefined)
    return box ? withEdges(box) : null
  }

  /** Reports once: an element is in sight when its rectangle begins above the bottom of the screen. */
  function createIntersectionObserver() {
    let isConnected = true
    const observer = {
      relativeTo: () => observer,
      relativeToViewport: () => observer,
      observe(selector: string, report: (result: object) => void) {
        const box = rectangle(selector)
        if (box) sandbox.later(() => isConnected && report({ intersectionRatio: box.top < HEIGHT ? 1 : 0 }))
      },
      disconnect: () => void (isConnected = false),
    }
    return observer
  }

  function createSelectorQuery() {
    const steps: (() => unknown)[] = []
    const selection = (found: () => object | null) => {
      const measure = (callback?: unknown, result = found) => {
        steps.push(() => {
          if (typeof callback === 'function') callback(result())
          return result()
        })
        return query
      }
      const withCanvas = () => found() && { ...found(), node: createRecordingCanvas(canvasCalls) }
      return {
        boundingClientRect: measure,
        scrollOffset: measure,
        fields: (wanted: { node?: boolean }, done?: unknown) => measure(done, wanted.node ? withCanvas : found),
      }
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
    createIntersectionObserver,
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

  return { calls, canvasCalls, storage, toasts, clipboard, setColorScheme }
}
