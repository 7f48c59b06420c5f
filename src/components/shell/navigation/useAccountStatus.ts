/*
 * Polls the wallet and the unread count together and exposes them as refs, with a footer text that
 * says which of the two could not be read. Either half may fail without losing the other.
 */
import { ref, watch } from 'vue'
import { usePolling } from '@/components/timing/usePolling'
import { GatewayApi } from '@/services/api/gatewayApi'
import { useAuthStore } from '@/stores/auth'
import { useNextStore } from '@/stores/next'
import { numberBlankAsZero } from '@/utils/values'
import { fetchWallet } from './wallet'

const REFRESH_PAUSE_MS = 30_000

async function fetchUnreadCount(): Promise<number> {
  const reply = await GatewayApi.profile.unread()
  // Never negative and never null: a count of -3 or one that cannot be read as a number both
  // become 0.
  return Math.max(0, numberBlankAsZero(reply.unread_count) ?? 0)
}

/** The balance and the unread count of the signed-in user, kept fresh while the page can be seen. */
export function useAccountStatus() {
  const auth = useAuthStore()
  const next = useNextStore()

  const walletBalance = ref<number | null>(null)
  const unreadCount = ref(0)
  const footerStatus = ref('')

  const accessToken = () => auth.session?.accessToken

  async function readStatus(isWanted: () => boolean) {
    const token = accessToken()
    const [wallet, unread] = await Promise.all([fetchWallet().catch(() => null), fetchUnreadCount().catch(() => null)])
    // Drops a reply that was asked for under an earlier token, so that one user's balance cannot
    // show up for the next.
    if (!isWanted() || token !== accessToken()) return

    const notes: string[] = []
    if (wallet) walletBalance.value = wallet.computingPower
    else notes.push(walletBalance.value === null ? '余额暂时无法加载' : '余额更新失败，显示上次数据')
    if (unread !== null) unreadCount.value = unread
    else notes.push('通知状态暂时无法更新')
    footerStatus.value = notes.join('；')
  }

  const { restart: refresh } = usePolling(readStatus, {
    pauseMs: REFRESH_PAUSE_MS,
    active: () => auth.session !== null,
  })

  // Clears the values before asking again, since the last user's balance must not stand as "last
  // data" if the new request fails.
  watch([() => auth.session?.user.id, accessToken, () => next.generation], () => {
    walletBalance.value = null
    unreadCount.value = 0
    footerStatus.value = ''
    refresh()
  })

  return { walletBalance, unreadCount, footerStatus, refresh }
}
