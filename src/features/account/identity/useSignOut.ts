import { ref } from 'vue'
import { confirmDialog } from '@/components/dialog/dialogs'
import { reLaunch } from '@/platform/routes/navigation'
import { LoginPagePath } from '@/platform/routes/routing'
import { useAuthStore } from '@/stores/auth'
import { useNextStore } from '@/stores/next'
import type { SectionVisit } from '@/stores/sectionVisit'

export function useSignOut(visit: SectionVisit) {
  const auth = useAuthStore()
  const next = useNextStore()
  const guard = visit.createGuard()
  const isSigningOut = ref(false)

  async function confirmLogout(): Promise<void> {
    if (isSigningOut.value) return
    const isStillHere = guard.capture()
    const isConfirmed = await confirmDialog({
      title: '退出登录',
      content: '退出后将清除本机当前登录凭证，正在运行的服务端任务会继续执行。',
      confirmText: '退出登录',
      danger: true,
    })
    if (!isConfirmed || !isStillHere()) return

    isSigningOut.value = true
    try {
      await auth.logout()
    } catch {
      auth.expireSession()
    } finally {
      next.clearUserState()
      reLaunch({ url: LoginPagePath })
      isSigningOut.value = false
    }
  }

  return { isSigningOut, confirmLogout }
}
