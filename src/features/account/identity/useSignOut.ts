/*
 * Asks the user to confirm, ends the session, clears the user's state and goes to the login page.
 * A declined or withdrawn question changes nothing.
 */
import { ref } from 'vue'
import { useQuestion } from '@/components/dialog/useQuestion'
import { reLaunch } from '@/platform/routes/navigation'
import { LoginPagePath } from '@/platform/routes/routing'
import { useAuthStore } from '@/stores/auth'
import { useNextStore } from '@/stores/next'

export function useSignOut(isInSection: () => unknown) {
  const auth = useAuthStore()
  const next = useNextStore()
  const ask = useQuestion(isInSection)
  const isSigningOut = ref(false)

  async function confirmLogout(): Promise<void> {
    if (isSigningOut.value) return
    const isConfirmed = await ask({
      title: '退出登录',
      content: '退出后将清除本机当前登录凭证，正在运行的服务端任务会继续执行。',
      confirmText: '退出登录',
      danger: true,
    })
    if (!isConfirmed) return

    isSigningOut.value = true
    try {
      await auth.logout()
    } catch {
      // A logout that rejects still has to end the session on this device. The finally block then
      // runs as after a success, so both ways lead to the login page.
      auth.forceLogout()
    } finally {
      next.clearUserState()
      reLaunch({ url: LoginPagePath })
      isSigningOut.value = false
    }
  }

  return { isSigningOut, confirmLogout }
}
