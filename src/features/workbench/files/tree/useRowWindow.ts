import { computed, ref } from 'vue'
import { useViewport } from '@/components/layout/useViewport'
import { clamp } from '@/utils/values'

/** With a mouse; a finger gets taller rows, of which fewer fit. */
const SMALLEST_ROW_PX = 28
/** The window moves by this many rows, and holds as many to spare on each side. */
const STEP = 16

/** Which rows of a scroller are drawn. All are equally high, so the scroll position tells without any measuring. */
export function useRowWindow(rowCount: () => number) {
  const viewport = useViewport()
  const stepAtTop = ref(0)

  const size = computed(() => Math.ceil(viewport.height.value / SMALLEST_ROW_PX) + 3 * STEP)
  const first = computed(() => clamp((stepAtTop.value - 1) * STEP, 0, Math.max(0, rowCount() - size.value)))
  const end = computed(() => Math.min(rowCount(), first.value + size.value))

  function followScroll({ detail }: { detail: { scrollTop: number; scrollHeight: number } }) {
    if (detail.scrollHeight > 0)
      stepAtTop.value = Math.floor(((detail.scrollTop / detail.scrollHeight) * rowCount()) / STEP)
  }

  return { first, end, followScroll, returnToTop: () => (stepAtTop.value = 0) }
}
