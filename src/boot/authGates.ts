import type { Pinia } from 'pinia'
import { AppConfig } from '@/platform/config'
import { currentPlatform } from '@/platform/probes'
import { redirectToLoginIfNeeded } from '@/platform/routing'
import { removeStorage } from '@/platform/storage'
import { installAuthFailureHandler, installAuthInitializer } from '@/services/api/authGates'
import { useAuthStore } from '@/stores/auth'
import { registerLogoutHook } from '@/stores/auth/logoutHooks'
import { useIosPrivacyPolicyStore } from '@/stores/iosPrivacyPolicy'
import { workspaceStorageKey } from '@/stores/next/saved/storageKey'

/** Tells the request layer how a session is restored, and how it ends when its credential is rejected. */
export function installAuthGates(container: Pinia): void {
  const auth = useAuthStore(container)
  const privacyPolicy = useIosPrivacyPolicyStore(container)

  // The conversation store removes its record too, but a token may be rejected before that store has started.
  registerLogoutHook('workspace-record', () => {
    const key = workspaceStorageKey(String(auth.session?.user.id), AppConfig.apiBaseUrl)
    if (key) removeStorage(key)
  })

  installAuthInitializer(async () => {
    if (privacyPolicy.isPending()) await privacyPolicy.waitForAcceptance()
    await auth.restore()
    if (auth.status === 'error') throw auth.error ?? new Error('认证恢复失败')
  })

  installAuthFailureHandler(async () => {
    try {
      await auth.logout()
    } catch {
      auth.expireSession()
    } finally {
      // The native app's page stack can be empty while its first page is still opening.
      redirectToLoginIfNeeded(auth.status, { forceWhenRouteUnknown: currentPlatform().includes('app') })
    }
  })
}
