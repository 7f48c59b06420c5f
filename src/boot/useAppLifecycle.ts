/*
 * Registers the app's launch, show and hide hooks and ties session, theme, splash and realtime
 * connection together. Launch asks for the restored account and puts the look and the splash in
 * place; once the restoration has settled, a signed-in user is connected and the first page is
 * chosen. Shows and hides pass through the foreground tracker, so repeated ones do not touch the
 * connection. Call it in a component's setup, because the hooks attach to the current component.
 */
import { onHide, onLaunch, onShow } from '@dcloudio/uni-app'
import { onBeforeUnmount } from 'vue'
import { onColorSchemeChange, type ResolvedTheme } from '@/platform/screen/appearance'
import { setTransitionListener } from '@/platform/routes/navigation'
import { openPages } from '@/platform/routes/pageStack'
import { isH5Platform } from '@/platform/probes'
import { redirectToLoginIfNeeded } from '@/platform/routes/routing'
import { onStoredElsewhere } from '@/platform/storage'
import { awaitAuthInitialization } from '@/services/api/authGates'
import { useAuthStore } from '@/stores/auth'
import { realtimeLifecycle } from '@/stores/auth/realtimeLifecycle'
import { holdsBrowserSession } from '@/stores/auth/storedSession'
import { useFontSizeStore } from '@/stores/fontSize'
import { useIosPrivacyPolicyStore } from '@/stores/iosPrivacyPolicy'
import { useLaunchStore } from '@/stores/launch'
import { beginNavigationTransition, completeNavigationTransition } from '@/stores/navigationTransition'
import { useThemeStore } from '@/stores/theme'
import { attempt, ignore } from '@/utils/attempt'
import { lookForAppUpdate } from './appUpdates'
import { returnHomeForConsent, takeOverFromSplash } from './firstPage'
import { createForegroundTracker } from './foregroundTracker'
import { realtimeConnection } from './realtimeConnection'
import { useWorkspaceSaver } from './workspaceSaver'

/** What the app does when it is launched, shown and hidden. */
export function useAppLifecycle(): void {
  realtimeLifecycle.start = () => realtimeConnection.connect()
  realtimeLifecycle.stop = () => realtimeConnection.clear()

  const auth = useAuthStore()
  const privacyPolicy = useIosPrivacyPolicyStore()
  const persistWorkspace = useWorkspaceSaver()
  const theme = useThemeStore()
  const launch = useLaunchStore()
  const fontSize = useFontSizeStore()

  // Holds the place until launch sets the real function, so unmounting can call it even if no
  // launch came.
  let stopFollowingSystemTheme = ignore

  const foreground = createForegroundTracker({
    onForeground: () => realtimeConnection.resume(),
    onBackground() {
      persistWorkspace()
      // A hidden browser tab keeps its socket; a phone takes it away from an app in the background.
      if (!isH5Platform()) realtimeConnection.suspend()
    },
  })

  function followSystemTheme(scheme: ResolvedTheme) {
    // Kept even when the user has chosen a fixed theme, so that a later switch to "system" starts
    // from the device's current scheme.
    theme.systemTheme = scheme
    if (theme.preference === 'system') theme.apply()
  }

  function followOtherBrowserTabs(changedKey: string | null) {
    if (!holdsBrowserSession(changedKey)) return
    // Read before `followStoredSession`, which may change the status. A tab where nobody was
    // signed in stays on its page.
    const wasSignedIn = auth.status === 'authenticated'
    auth.followStoredSession()
    if (wasSignedIn) redirectToLoginIfNeeded(auth.status)
  }

  // Runs whether the restoration succeeded or failed. After a failure the status is not
  // "authenticated", so nothing connects and `takeOverFromSplash` turns to the sign-in page.
  function continueWithKnownAccount() {
    if (auth.status === 'authenticated') attempt(() => realtimeConnection.connect())
    // The launch hook may run before the first page exists.
    if (openPages().length > 0) void takeOverFromSplash()
    else setTimeout(takeOverFromSplash, 0)
  }

  onLaunch(options => {
    setTransitionListener({ begin: beginNavigationTransition, complete: completeNavigationTransition })
    if (privacyPolicy.isPending()) setTimeout(() => returnHomeForConsent(options?.path), 0)
    // Continues only after this hook has ended, so the look and the splash below are in place by then.
    awaitAuthInitialization().then(continueWithKnownAccount, continueWithKnownAccount)
    fontSize.restore()
    theme.restore()
    stopFollowingSystemTheme = onColorSchemeChange(followSystemTheme)
    launch.start()
  })

  onShow(() => {
    theme.apply()
    // The theme is applied in any case, but the connection and the update check wait for the
    // consent. Since the tracker starts as shown, skipping a show here and a hide below leaves it
    // in the right state.
    if (privacyPolicy.isPending()) return
    foreground.handleShow()
    lookForAppUpdate()
  })

  onHide(() => {
    if (!privacyPolicy.isPending()) foreground.handleHide()
  })

  const stopFollowingStorage = onStoredElsewhere(followOtherBrowserTabs)
  onBeforeUnmount(() => {
    stopFollowingSystemTheme()
    stopFollowingStorage()
  })
}
