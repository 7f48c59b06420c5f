import { onMounted } from 'vue'
import { navigateTo, redirectTo, reLaunch } from '@/platform/routes/navigation'
import { topPageOption } from '@/platform/routes/pageStack'
import { HomeRoute, MainPagePath, resetRelaunchGuard } from '@/platform/routes/routing'
import { readLoginRedirect, withRedirect } from './loginRedirect'

export type SignInNavigation = ReturnType<typeof useSignInNavigation>

/** The ways out of a sign-in page. */
export function useSignInNavigation() {
  let target = MainPagePath
  onMounted(() => (target = readLoginRedirect(topPageOption('redirect'))))

  function openPage(path: string) {
    const url = withRedirect(path, target)
    // The mini-program's stack ends at ten pages, and every change of view adds one.
    navigateTo({ url, fail: () => redirectTo({ url }) })
  }

  function enterApp() {
    // Not through `relaunchTo`: its guard would stay set and swallow the way back here when the session expires.
    resetRelaunchGuard()
    reLaunch({ url: target })
  }

  function goHome() {
    reLaunch({ url: `/${HomeRoute}` })
  }

  return { openPage, enterApp, goHome }
}
