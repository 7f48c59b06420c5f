import type { Pinia } from 'pinia'
import { currentPlatform } from '@/platform/probes'
import { redirectToLoginIfNeeded } from '@/platform/routes/routing'
import { installAuthFailureHandler, installAuthInitializer } from '@/services/api/authGates'
import { useAuthStore } from '@/stores/auth'
import { useIosPrivacyPolicyStore } from '@/stores/iosPrivacyPolicy'

/** Tells the request layer how a session is restored, and how it ends when its credential is rejected. */
export function installAuthGates(container: Pinia): void {
  const auth = useAuthStore(container)
  const privacyPolicy = useIosPrivacyPolicyStore(container)

  installAuthInitializer(async () => {
    if (privacyPolicy.isPending()) await privacyPolicy.waitForAcceptance()
    await auth.restore()
    if (auth.status === 'error') throw auth.error ?? new Error('认证恢复失败')
  })

  installAuthFailureHandler(async rejectedToken => {
    auth.followStoredSession()
    // Another browser tab has signed in anew or out, and the stored session is no longer the rejected one.
    const isReplaced = rejectedToken !== undefined && auth.session?.accessToken !== rejectedToken
    try {
      if (!isReplaced) await auth.logout()
    } catch {
      auth.expireSession()
    } finally {
      // The native app's page stack can be empty while its first page is still opening.
      redirectToLoginIfNeeded(auth.status, { forceWhenRouteUnknown: currentPlatform().includes('app') })
    }
  })
}
