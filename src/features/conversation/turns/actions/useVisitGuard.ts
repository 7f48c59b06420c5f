import { watch } from 'vue'
import { useRequestGuard, type RequestGuard } from '@/stores/requestGuard'
import type { ChatFrame } from '../../chat/useChatFrame'

/**
 * For state that lasts as long as one path of one conversation is open: `forget` clears it when that ends.
 * A look at another section ends nothing, or a reply that came meanwhile would leave its spinner turning for good.
 */
export function useVisitGuard({ next, pathKey }: ChatFrame, forget: () => void): RequestGuard {
  const visit = [() => next.generation, () => next.sessionGeneration, () => pathKey.value]
  watch(visit, forget, { flush: 'sync' })
  return useRequestGuard(...visit)
}
