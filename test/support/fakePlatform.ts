/**
 * A stand-in for the platform, installed fresh before every test (as the web build, 390 by 844).
 * Every call of `platform.uni` is a mock: a test can watch it, replace it or delete it, and add those it misses.
 */
import { vi } from 'vitest'
import { createFakeNetwork } from './fakeNetwork'

export type PlatformKind = 'web' | 'weixin' | 'android' | 'ios'

interface CallOptions {
  success?(result: object): void
  fail?(failure: object): void
  complete?(outcome: object): void
}

interface NavigationOptions extends CallOptions {
  url?: string
  animationType?: string
}

interface FakePage {
  route: string
  options: Record<string, string>
}

type ResizeListener = (event: { size: { windowWidth: number; windowHeight: number } }) => void

const SystemInfo = {
  web: { uniPlatform: 'web', osName: 'linux', platform: 'linux' },
  weixin: { uniPlatform: 'mp-weixin', osName: 'android', platform: 'android' },
  android: { uniPlatform: 'app', osName: 'android', platform: 'android' },
  ios: { uniPlatform: 'app', osName: 'ios', platform: 'ios' },
}

function createFakePlatform() {
  const storage = new Map<string, unknown>()
  const pages: FakePage[] = []
  const navigations: { call: string; url?: string; animationType?: string }[] = []
  const toasts: string[] = []
  const resizeListeners = new Set<ResizeListener>()
  const windowInfo = {
    windowWidth: 390,
    windowHeight: 844,
    screenHeight: 844,
    statusBarHeight: 0,
    safeAreaInsets: { top: 0, right: 0, bottom: 0, left: 0 },
  }
  const systemInfo = { ...SystemInfo.web, theme: 'light' }
  const network = createFakeNetwork(() => gatewayPort)

  function succeed(options: CallOptions = {}, result: object = {}): void {
    queueMicrotask(() => {
      options.success?.(result)
      options.complete?.(result)
    })
  }

  /** A page change that takes `pagesLeaving` pages off the stack and puts the one of its address on it. */
  function navigation(call: string, pagesLeaving: number) {
    return vi.fn((options: NavigationOptions = {}) => {
      navigations.push({ call, url: options.url, animationType: options.animationType })
      pages.length = Math.max(0, pages.length - pagesLeaving)
      if (options.url) pages.push(pageOf(options.url))
      succeed(options)
    })
  }

  const uni = {
    // Values are copied on the way in and out, as real storage does by writing them as text.
    getStorageSync: vi.fn((key: string) => copy(storage.get(key) ?? '')),
    setStorageSync: vi.fn((key: string, value: unknown) => void storage.set(key, copy(value))),
    removeStorageSync: vi.fn((key: string) => void storage.delete(key)),
    getStorageInfoSync: vi.fn(() => ({ keys: [...storage.keys()] })),
    request: vi.fn(network.request),
    connectSocket: vi.fn(network.connectSocket),

    getSystemInfoSync: vi.fn(() => ({ ...systemInfo, ...windowInfo })),
    getWindowInfo: vi.fn(() => ({ ...windowInfo })),
    onWindowResize: vi.fn((listener: ResizeListener) => void resizeListeners.add(listener)),
    offWindowResize: vi.fn((listener: ResizeListener) => void resizeListeners.delete(listener)),

    navigateTo: navigation('navigateTo', 0),
    redirectTo: navigation('redirectTo', 1),
    reLaunch: navigation('reLaunch', Infinity),
    navigateBack: navigation('navigateBack', 1),

    showToast: vi.fn((options: CallOptions & { title: string }) => {
      toasts.push(options.title)
      succeed(options)
    }),
    showModal: vi.fn((options: CallOptions) => succeed(options, { confirm: false, cancel: true })),
    showLoading: vi.fn(succeed),
    hideLoading: vi.fn(succeed),
  }

  return {
    uni: uni as typeof uni & Record<string, unknown>,
    storage,
    pages,
    navigations,
    toasts,
    systemInfo,
    windowInfo,
    /** Puts a page on the stack without a navigation, as the start of the app does. */
    openPage: (url: string) => void pages.push(pageOf(url)),
    resizeWindow(windowWidth: number, windowHeight = windowInfo.windowHeight): void {
      Object.assign(windowInfo, { windowWidth, windowHeight })
      resizeListeners.forEach(listener => listener({ size: { windowWidth, windowHeight } }))
    },
  }
}

function pageOf(url: string): FakePage {
  const [path, query] = url.split('?')
  return { route: path.replace(/^\//, ''), options: Object.fromEntries(new URLSearchParams(query)) }
}

function copy(value: unknown): unknown {
  return JSON.parse(JSON.stringify(value ?? null))
}

let gatewayPort: number | undefined

/** The stand-in of the running test. */
export let platform = createFakePlatform()

export function installFakePlatform(): void {
  platform = createFakePlatform()
  Object.assign(globalThis, {
    uni: platform.uni,
    getCurrentPages: () => platform.pages,
    plus: undefined,
    wx: undefined,
  })
}

export function usePlatform(kind: PlatformKind): void {
  Object.assign(platform.systemInfo, SystemInfo[kind])
}

/** Sends the test host to a port of this machine, or nowhere. */
export function routeTestHost(port: number | undefined): void {
  gatewayPort = port
}
