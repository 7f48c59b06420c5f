import { computed } from 'vue'
import { useMeasuredPanel } from '@/components/layout/useMeasuredPanel'
import { useViewport } from '@/components/layout/useViewport'
import type { TabScope } from './useAccountLoad'

const COMPACT_MAX_WIDTH = 740
const SMALL_CARD_WIDTH = 640
const TINY_CARD_WIDTH = 400
const CARD_GAP = 14
const CARD_PADDING = 28

/** The tab shares the window with other panes, so its own width decides the layout. */
export function useTabLayout(scope: TabScope) {
  const viewport = useViewport()
  const panel = useMeasuredPanel({ active: scope.isLive, layout: () => [scope.accountId()] })

  const width = computed(() => panel.width.value || viewport.width.value)
  const isCompact = computed(() => width.value <= COMPACT_MAX_WIDTH)
  const cardWidth = computed(() => (isCompact.value ? width.value : (width.value - CARD_GAP) / 2) - CARD_PADDING)

  return {
    rootId: panel.id,
    isCompact,
    isSmall: computed(() => cardWidth.value < SMALL_CARD_WIDTH),
    isTiny: computed(() => cardWidth.value <= TINY_CARD_WIDTH),
  }
}
