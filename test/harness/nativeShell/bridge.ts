// The globals of the native shell. The framework reads them while it loads, so this module comes before it.
import manifest from '../../../src/manifest.json'
import { downloadedAddress, downloader } from './downloads'
import { createEvents } from './events'
import { httpModule, socketModule } from './network'
import type { Shell } from './types'
import { createWebView, LAUNCH_VIEW_ID, SAFE_AREA_INSETS, showKeyboard, topView, views } from './webViews'

const settings = window.shellSettings
const os = { name: settings.os === 'ios' ? 'iOS' : 'Android', version: '15', language: 'zh-CN' }
/**
 * Filled from the settings once, at load. The plus.storage methods write to this Map and the shell
 * hands out the same one, so a test reads what the app has saved so far.
 */
const storage = new Map(settings.storage)
const calls: string[] = []
const [appEvents, engineEvents, keyEvents] = [createEvents(), createEvents(), createEvents()]
let colorScheme = settings.colorScheme

const ignore = () => {}
const unchanged = (path: string) => path
const io = {
  // A downloaded path gives its blob address. Otherwise "_www/static/a.png" becomes
  // "/native-shell/app/static/a.png", below the address that serves the built files; a path
  // without that start passes unchanged.
  convertLocalFileSystemURL: (path: string) => downloadedAddress(path) ?? path.replace(/^_www/, '/native-shell/app'),
  convertAbsoluteFileSystem: unchanged,
  // Reports every path as missing; the success callback is never called.
  resolveLocalFileSystemURL: (_url: string, _found: unknown, missing?: (error: object) => void) => missing?.({}),
}

/**
 * A start route "pages/a?x=1" gives the path "pages/a" and the query "x=1". Without a "?" the
 * query is an empty string, and without a route both are absent.
 */
function redirectInfo() {
  if (!settings.route) return {}
  const [path, query = ''] = settings.route.split('?')
  return { path, query }
}

const modules: Record<string, object> = {
  globalEvent: engineEvents,
  stream: httpModule,
  'uni-webSocket': socketModule,
  plus: {
    getLanguage: () => os.language,
    getAppState: () => 1,
    getRedirectInfo: redirectInfo,
    getSystemInfoSync: () => ({
      uniPlatform: 'app',
      osName: settings.os,
      osVersion: os.version,
      osTheme: colorScheme,
      deviceBrand: 'stand-in',
      deviceModel: 'stand-in',
    }),
  },
}

const weex = {
  config: { preload: true, env: { scale: 2, deviceWidth: innerWidth * 2 } },
  // An unknown module is an empty object, so requiring it does not throw, but calling a method on
  // it would.
  requireModule: (name: string) => modules[name] ?? {},
}

/**
 * The listeners run inside fire, so the app has heard the new height before the view on top
 * changes its size.
 */
function setKeyboard(height: number) {
  appEvents.fire('KeyboardHeightChange', { height })
  showKeyboard(height, settings.os)
}

const plus = {
  os,
  io,
  downloader,
  globalEvent: appEvents,
  key: { ...keyEvents, hideSoftKeybord: () => setKeyboard(0) },
  screen: { scale: 2, getCurrentSize: () => ({ resolutionWidth: innerWidth, resolutionHeight: innerHeight }) },
  runtime: {
    version: manifest.versionName,
    versionCode: manifest.versionCode,
    arguments: '',
    quit: () => calls.push('quit'),
    openURL: (url: string) => calls.push(`openURL ${url}`),
  },
  navigator: {
    setStatusBarStyle: (style: string) => calls.push(`statusBar ${style}`),
    getStatusBarStyle: () => 'dark',
    getStatusbarHeight: () => SAFE_AREA_INSETS.top,
    isImmersedStatusbar: () => true,
    getSafeAreaInsets: () => SAFE_AREA_INSETS,
    getUIStyle: () => colorScheme,
    getOrientation: () => (innerWidth > innerHeight ? 90 : 0),
    closeSplashscreen: ignore,
  },
  nativeUI: {
    toast: (text: string) => calls.push(`toast ${text}`),
    showWaiting(text: string) {
      calls.push(`toast ${text}`)
      return { close: ignore }
    },
    confirm: (text: string) => calls.push(`confirm ${text}`),
    closeToast: ignore,
    closeWaiting: ignore,
  },
  storage: {
    // A Map gives undefined for an absent key. This turns it into null but keeps a stored empty
    // string, which || would lose.
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => storage.set(key, text),
    removeItem: (key: string) => storage.delete(key),
    clear: () => storage.clear(),
    getLength: () => storage.size,
    key: (index: number) => [...storage.keys()][index],
  },
  webview: {
    create: (_url: string, id: unknown, style?: object) => createWebView(String(id), style),
    // Ids become strings here and in create, so 2 and "2" find the same view.
    getWebviewById: (id: unknown) => views.get(String(id)) ?? null,
    getLaunchWebview: () => views.get(LAUNCH_VIEW_ID),
    currentWebview: () => views.get(LAUNCH_VIEW_ID),
    all: () => [...views.values()],
  },
}

/** The smaller bridge that the view layer inside a web view sees. */
function plusForView(id: string) {
  // The JSON round trip copies the message into objects of the shell's own window and drops
  // functions. The timeout lets the sender finish before any listener runs.
  function postMessageToUniNView(message: object) {
    const data = JSON.parse(JSON.stringify(message))
    setTimeout(() => appEvents.fire('plusMessage', { data }))
  }
  const key = { ...createEvents(), showSoftKeybord: ignore }
  // Inside a view the current web view is the view itself, found by its id; in the shell's plus it
  // is the launch view.
  return { os, io, key, webview: { currentWebview: () => views.get(id), postMessageToUniNView } }
}

const shell: Shell = {
  storage,
  calls,
  topView,
  route: () => getCurrentPages().at(-1)?.route,
  pressBack: () => keyEvents.fire('backbutton'),
  hide: () => appEvents.fire('pause'),
  show: () => appEvents.fire('resume'),
  setKeyboard,
  // The variable changes before the event fires, so a listener that calls getUIStyle already reads
  // the new scheme.
  setColorScheme(scheme) {
    colorScheme = scheme
    engineEvents.fire('uistylechange', { uistyle: scheme })
  },
}

Object.assign(window, { global: window, exports: { platform: os.name }, plus, weex, plusForView, shell })

export { plus, weex }
