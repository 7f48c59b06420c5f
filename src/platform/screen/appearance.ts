/** What the device prefers: its colour scheme and whether things should move. */
import { attempt, ignore } from '@/utils/attempt'

export type ResolvedTheme = 'light' | 'dark'

const DARK_SCHEME = '(prefers-color-scheme: dark)'

function isResolvedTheme(value: unknown): value is ResolvedTheme {
  return value === 'light' || value === 'dark'
}

/** Undefined outside a browser. */
function mediaQuery(query: string): MediaQueryList | undefined {
  return attempt(() => window.matchMedia(query))
}

function schemeOf(dark: { matches: boolean }): ResolvedTheme {
  return dark.matches ? 'dark' : 'light'
}

export function prefersReducedMotion(): boolean {
  return mediaQuery('(prefers-reduced-motion: reduce)')?.matches ?? false
}

export function readColorScheme(): ResolvedTheme {
  const query = mediaQuery(DARK_SCHEME)
  if (query) return schemeOf(query)
  const system = attempt(() => uni.getSystemInfoSync())
  // The native app tells `theme` only with the framework's own dark mode, which we keep off.
  const theme = system?.theme ?? system?.osTheme
  return isResolvedTheme(theme) ? theme : 'light'
}

function followMediaQuery(query: MediaQueryList, report: (scheme: ResolvedTheme) => void): () => void {
  const listener = (event: MediaQueryListEvent) => report(schemeOf(event))
  if (typeof query.addEventListener === 'function') {
    query.addEventListener('change', listener)
    return () => query.removeEventListener('change', listener)
  }
  // Safari before 14 has only the older pair.
  query.addListener(listener)
  return () => query.removeListener(listener)
}

function followPlatformTheme(report: (scheme: ResolvedTheme) => void): () => void {
  function listener({ theme }: { theme?: string }) {
    if (isResolvedTheme(theme)) report(theme)
  }
  uni.onThemeChange(listener)
  return () => attempt(() => uni.offThemeChange(listener))
}

/** Reports every change of the device's colour scheme. Returns the function that stops it. */
export function onColorSchemeChange(report: (scheme: ResolvedTheme) => void): () => void {
  const query = mediaQuery(DARK_SCHEME)
  return attempt(() => (query ? followMediaQuery(query, report) : followPlatformTheme(report))) ?? ignore
}
