import { reactive, ref, watch } from 'vue'
import { copyText } from '@/platform/input/clipboard'
import { showToast } from '@/platform/feedback'
import { failureText } from '@/services/api/errorText'
import type { NextStore } from '@/stores/next'
import { useRequestGuard, type IsWanted } from '@/stores/requestGuard'

export type PanelActions = ReturnType<typeof usePanelActions>

/** `isWanted` turns false with another account. */
type Action = (isWanted: IsWanted) => unknown

export const fileFailureText = (failure: unknown) => failureText(failure, '文件操作失败，请重试')

export async function copyAndTell(text: string): Promise<void> {
  if (await copyText(text)) showToast('已复制', { icon: 'success' })
  else showToast('复制失败')
}

/** One action at a time, and the two banners that tell how it went. */
export function usePanelActions(next: NextStore) {
  const isBusy = ref(false)
  const error = ref('')
  const notice = ref('')
  const account = useRequestGuard(() => next.generation)
  const tab = useRequestGuard(
    () => next.generation,
    () => next.sessionGeneration,
    () => next.currentTabId,
  )

  function clearBanners() {
    error.value = ''
    notice.value = ''
  }

  function showFailure(failure: unknown) {
    error.value = fileFailureText(failure)
  }

  /** For what the panel starts by itself: the outcome of the user's last action stays on screen. Never rejects. */
  async function occupy(action: Action): Promise<void> {
    if (isBusy.value) return
    const { generation } = next
    const isOnSameTab = tab.capture()
    isBusy.value = true
    try {
      await action(account.capture())
    } catch (failure) {
      if (isOnSameTab()) showFailure(failure)
    } finally {
      if (generation === next.generation) isBusy.value = false
    }
  }

  /** Dropped while another action runs. Never rejects. */
  function runBusy(action: Action): Promise<void> {
    if (!isBusy.value) clearBanners()
    return occupy(action)
  }

  async function whenFree(): Promise<void> {
    while (isBusy.value) await new Promise(resolve => watch(isBusy, resolve, { once: true, flush: 'sync' }))
  }

  /** Nothing of one account may stay for the next. */
  function onAccountChange(reset: () => void) {
    watch(() => next.generation, reset, { flush: 'sync' })
  }

  onAccountChange(() => {
    isBusy.value = false
    clearBanners()
  })
  watch([() => next.currentTabId, () => next.sessionGeneration], clearBanners, { flush: 'sync' })

  return reactive({
    isBusy,
    error,
    notice,
    clearBanners,
    showFailure,
    runBusy,
    occupy,
    whenFree,
    onAccountChange,
    captureAccount: account.capture,
    captureTab: tab.capture,
  })
}
