/*
 * Holds which turn's metrics popup is open and where it is anchored, and closes it whenever the
 * chat is hidden, changes scope or starts or ends loading.
 */
import { computed, shallowRef, watch } from 'vue'
import type { ChatFrame } from '../chat/useChatFrame'
import type { MetricsRequest } from '../metrics/metricsRequest'

/** The one popup with a turn's usage and costs. */
export function useMetricsPopup({ next, isShown, suggestionScopeKey }: ChatFrame, onOpened: () => void) {
  const popup = shallowRef<{ key: number; turnId: string; anchor: MetricsRequest['anchor'] } | null>(null)
  let openings = 0

  function open({ anchor, sessionId }: MetricsRequest, turnId: string): void {
    if (!isShown.value || next.loading || sessionId !== next.session?.id) return
    onOpened()
    // The key grows with each opening, so opening the same turn twice still gives two distinct
    // popups.
    popup.value = { key: ++openings, turnId, anchor }
  }

  function close(): void {
    popup.value = null
  }

  watch([isShown, suggestionScopeKey, () => next.loading], close)

  return { popup, openTurnId: computed(() => popup.value?.turnId), open, close }
}
