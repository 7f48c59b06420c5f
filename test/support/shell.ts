/** The main screen's rules over the real stores and the local gateway, without anything drawn. */
import { afterEach } from 'vitest'
import { effectScope, nextTick, type EffectScope } from 'vue'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import { readWindowSize } from '@/components/layout/useViewport'
import { createShell } from '@/components/shell/shell'
import type { WorkspaceLink } from '@/components/shell/workspaceLink'
import { useAuthStore } from '@/stores/auth'
import { runLogoutHooks } from '@/stores/auth/logoutHooks'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { platform } from './fakePlatform'
import { lendCredential, sessionFor } from './gateway'
import { until, useNextRig } from './nextStore'

export const PHONE = 390
export const WIDE = 1280

export function aFileTab(name: string, fields: Partial<WorkspaceTab> = {}): WorkspaceTab {
  return { id: `file:${name}`, kind: 'file', title: name, path: name, ...fields }
}

/**
 * The platform's size changes first, since `readWindowSize` is called to pick it up. The returned
 * promise resolves after Vue has applied the change.
 */
export function resizeWindow(width: number): Promise<void> {
  platform.resizeWindow(width)
  readWindowSize()
  return nextTick()
}

/** Call it once at the top of a test file. */
export function useShellRig() {
  const { gateway, launch } = useNextRig()
  let scope: EffectScope | undefined

  /** The screen of user 1001, before its page has been shown. */
  function create(width = WIDE, link: WorkspaceLink = {}) {
    void resizeWindow(width)
    // Set for each screen, so that a sidebar collapsed by an earlier test does not carry over.
    useSidebarCollapsed().value = false
    // Comes before `useAuthStore()`: launching makes a new Pinia the active one, and the auth
    // store has to belong to that same Pinia.
    const next = launch()
    const auth = useAuthStore()
    auth.session = sessionFor(gateway)
    // No component owns the shell, so this scope collects its watchers and computed values and
    // lets them be stopped after the test.
    scope = effectScope()
    const shell = scope.run(() => createShell(link))!

    async function changeUser(userId: number | null) {
      // The logout hooks run while the old session is still set. A new user's credential is lent
      // before the session changes, so watchers of the session find it in place. With `null` the
      // user is only signed out.
      runLogoutHooks()
      if (userId) lendCredential(gateway, userId)
      auth.session = userId ? sessionFor(gateway, userId) : null
      await nextTick()
    }

    return { ...shell, next, changeUser }
  }

  /** The started screen, on a saved conversation. */
  async function open(width = WIDE) {
    const sessionId = gateway.conversation.seedSession({ turns: ['你好'] })
    const shell = create(width, { sessionId })
    await shell.startUp.startOrRefresh()
    // Startup alone is not the end of loading: the screen is handed over once its request for the
    // session's resources has reached the gateway.
    await until(() => gateway.requests('GET sessions/:id/resources').length > 0)
    return { ...shell, sessionId }
  }

  afterEach(() => scope?.stop())

  return { gateway, create, open }
}
