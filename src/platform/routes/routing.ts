import { redirectTo, reLaunch } from './navigation'
import { topPage } from './pageStack'
import { currentPlatform, isH5Platform } from '../probes'

export const HomeRoute = 'pages/home/index'
export const MainPagePath = '/pages-sub/next/index'
export const LoginPagePath = '/pages/login/index'
export const UserAgreementPath = '/pages-sub/login/user-agreement'
export const PrivacyPolicyPath = '/pages-sub/login/privacy-policy'

const LoginRoutes: readonly string[] = [
  'pages/login/index',
  'pages-sub/login/account',
  'pages-sub/login/smscode',
  'pages-sub/login/register',
  'pages-sub/login/forgot',
  'pages-sub/login/user-agreement',
  'pages-sub/login/privacy-policy',
]

/** Turns the relaunches of several callers that answer one event into one. It stays set after a success. */
let relaunchGuard = false

export function resetRelaunchGuard(): void {
  relaunchGuard = false
}

function redirectInstead(url: string): boolean {
  relaunchGuard = true
  try {
    redirectTo({ url, fail: resetRelaunchGuard })
    return true
  } catch {
    resetRelaunchGuard()
    return false
  }
}

/** Relaunches on the page unless the guard is set. False only when no page change could be asked for at all. */
export function relaunchTo(url: string): boolean {
  if (relaunchGuard) return true
  relaunchGuard = true
  try {
    reLaunch({ url, fail: () => redirectInstead(url) })
    return true
  } catch {
    return redirectInstead(url)
  }
}

/** "/pages/home/index?q=1" gives "pages/home/index". */
export function routeOf(path: unknown): string | null {
  if (typeof path !== 'string') return null
  return path.split('?')[0].replace(/^\/+/, '') || null
}

export function currentRoute(): string | null {
  const page = topPage()
  return routeOf(page?.route ?? page?.$page?.route ?? page?.$page?.fullPath)
}

/** Whether the sign-in redirects apply on this platform. */
export function isRoutingPlatform(): boolean {
  const platform = currentPlatform() || 'mp-weixin'
  return platform.includes('weixin') || isH5Platform(platform) || platform.includes('app')
}

/** Sends a signed-out user to the sign-in entry, unless they are in the sign-in flow already. */
export function redirectToLoginIfNeeded(status: string, options: { forceWhenRouteUnknown?: boolean } = {}): boolean {
  const route = currentRoute()
  if (route === null && !options.forceWhenRouteUnknown) return false
  const isSigningIn = route !== null && LoginRoutes.includes(route)
  if (!isRoutingPlatform() || isSigningIn || status === 'authenticated') return false
  return relaunchTo(LoginPagePath)
}
