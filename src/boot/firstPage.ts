/** Brings the user to the right first page where the home page does not do it by itself. */
import { reLaunch } from '@/platform/routes/navigation'
import { topPage } from '@/platform/routes/pageStack'
import { currentRoute, HomeRoute, MainPagePath, redirectToLoginIfNeeded, routeOf } from '@/platform/routes/routing'
import { paintWebViewBackgrounds, paintWindowBackground, systemBarPalette } from '@/platform/screen/systemBars'
import { useAuthStore } from '@/stores/auth'
import { useIosPrivacyPolicyStore } from '@/stores/iosPrivacyPolicy'
import { useLaunchStore } from '@/stores/launch'
import { useThemeStore } from '@/stores/theme'

/** False when the relaunch could not be asked for. */
function relaunchWithoutAnimation(url: string): boolean {
  // Between the two pages the bare window shows for a moment.
  const { canvas } = systemBarPalette(useThemeStore().resolved)
  paintWindowBackground(canvas)
  paintWebViewBackgrounds(canvas)
  try {
    reLaunch({ url, animationType: 'none' })
    return true
  } catch {
    return false
  }
}

/** Only the home page asks for the consent, so a start from a shared link is sent there first. */
export function returnHomeForConsent(startedPath: string | undefined): void {
  const route = routeOf(startedPath) ?? currentRoute()
  const isElsewhere = route !== null && route !== HomeRoute
  if (isElsewhere && useIosPrivacyPolicyStore().isPending()) relaunchWithoutAnimation(`/${HomeRoute}`)
}

/** The home page has usually left by the end of the splash. It is still in front after it asked for the consent. */
export async function takeOverFromSplash(): Promise<void> {
  const auth = useAuthStore()
  const launch = useLaunchStore()
  await launch.waitForHandoff()
  if (auth.status === 'authenticated' && topPage()?.route === HomeRoute) relaunchWithoutAnimation(MainPagePath)
  else if (!redirectToLoginIfNeeded(auth.status)) launch.pageReady()
}
