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
    // Otherwise nobody is signed in here, or no longer with the rejected token: the stored session is another browser tab's.
    const isOwn = rejectedToken !== undefined && auth.session?.accessToken === rejectedToken
    if (isOwn) auth.requireNewSignIn()
    // The native app's page stack can be empty while its first page is still opening.
    redirectToLoginIfNeeded(auth.status, { forceWhenRouteUnknown: currentPlatform().includes('app') })
  })
}
