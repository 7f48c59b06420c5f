/** Carries the theme to everything outside the app's own screens. A platform lacks some of these calls: all may fail. */
import { attempt, ignore } from '@/utils/attempt'
import { callJava, hasAndroidBridge, mainActivity } from '../androidBridge'
import type { ResolvedTheme } from './appearance'
import { openPages } from '../routes/pageStack'
import { isH5Platform } from '../probes'

interface SystemBarPalette {
  /** Text and icons of the navigation bar. */
  frontColor: string
  backgroundColor: string
  /** The window and the web views behind the pages. */
  canvas: string
  /** Text of the tab bar. */
  color: string
  selectedColor: string
}

const PALETTES: Record<ResolvedTheme, SystemBarPalette> = {
  dark: {
    frontColor: '#ffffff',
    backgroundColor: '#090909',
    canvas: '#090909',
    color: '#a4a4a0',
    selectedColor: '#f5f5f3',
  },
  light: {
    frontColor: '#000000',
    backgroundColor: '#f5f5f3',
    canvas: '#f5f5f3',
    color: '#72767d',
    selectedColor: '#111111',
  },
}

/** A page that is still opening sets the status bar and the window back to its configured colours. */
const REPEAT_AFTER_MS = 400
/** Android's layout-stable, layout-hide-navigation and layout-fullscreen flags. */
const DRAW_UNDER_SYSTEM_BARS = 0x700
const TRANSPARENT = 0

let pendingRepeat: ReturnType<typeof setTimeout> | undefined

export function systemBarPalette(theme: ResolvedTheme): SystemBarPalette {
  return PALETTES[theme]
}

export function paintWindowBackground(color: string): void {
  attempt(() =>
    uni.setBackgroundColor({
      backgroundColor: color,
      backgroundColorTop: color,
      backgroundColorBottom: color,
      fail: ignore,
    }),
  )
}

export function paintWebViewBackgrounds(color: string): void {
  if (!attempt(() => plus.webview)) return
  for (const page of openPages()) attempt(() => page.$getAppWebview?.().setStyle({ background: color }))
}

function markDocument(theme: ResolvedTheme): void {
  document.documentElement.setAttribute('data-theme', theme)
  document.documentElement.style.colorScheme = theme
}

function paintStatusBarAndWindow(theme: ResolvedTheme): void {
  attempt(() => plus.navigator.setStatusBarStyle(theme === 'dark' ? 'light' : 'dark'))
  paintWindowBackground(PALETTES[theme].canvas)
}

function androidColor(color: string): number {
  const parsed = attempt(() => callJava<unknown>('android.graphics.Color', 'parseColor', color))
  return typeof parsed === 'number' ? parsed : 0xff000000 | parseInt(color.slice(1), 16)
}

function paintAndroidWindow(canvas: string): void {
  const appWindow = callJava(mainActivity(), 'getWindow')
  // The last two came with Android 10 and 9.
  attempt(() => callJava(appWindow, 'setNavigationBarColor', TRANSPARENT))
  attempt(() => callJava(appWindow, 'setNavigationBarContrastEnforced', false))
  attempt(() => callJava(appWindow, 'setNavigationBarDividerColor', TRANSPARENT))

  const decorView = callJava(appWindow, 'getDecorView')
  const flags = callJava<number>(decorView, 'getSystemUiVisibility')
  callJava(decorView, 'setSystemUiVisibility', flags | DRAW_UNDER_SYSTEM_BARS)
  callJava(decorView, 'setBackgroundColor', androidColor(canvas))
}

/** The framework creates a web view for each page, and a new one is white until its page has painted. */
function paintFutureWebViews(canvas: string): void {
  const webViews: PlusWebview & { __mirtBackgroundThemed?: boolean } = plus.webview
  if (webViews.__mirtBackgroundThemed) return
  const create = webViews.create.bind(webViews)
  webViews.create = (url, id, style, extras) => create(url, id, { ...style, background: canvas }, extras)
  webViews.__mirtBackgroundThemed = true
}

export function applySystemTheme(theme: ResolvedTheme): void {
  const { frontColor, backgroundColor, canvas, color, selectedColor } = PALETTES[theme]
  const borderStyle = theme === 'dark' ? 'white' : 'black'

  if (isH5Platform()) attempt(() => markDocument(theme))
  attempt(() => uni.setNavigationBarColor({ frontColor, backgroundColor, fail: ignore }))
  paintStatusBarAndWindow(theme)
  attempt(() => uni.setTabBarStyle({ color, selectedColor, backgroundColor, borderStyle, fail: ignore }))
  if (hasAndroidBridge()) attempt(() => paintAndroidWindow(canvas))
  attempt(() => paintFutureWebViews(canvas))
  paintWebViewBackgrounds(canvas)

  // The repeat of an earlier theme would bring its colours back after a quick second switch.
  clearTimeout(pendingRepeat)
  pendingRepeat = setTimeout(() => paintStatusBarAndWindow(theme), REPEAT_AFTER_MS)
}
