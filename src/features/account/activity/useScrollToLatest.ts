import { ref, watch } from 'vue'
import { freshScrollPosition } from '@/components/layout/scrollPosition'
import { useDelay } from '@/components/timing/useDelay'

const PAST_THE_END = 10_000
/** For a layout that settles a little after it was drawn. */
const SECOND_TRY_MS = 64

/** Keeps the newest week of the heatmap in sight. Only sideways: scrolling a cell into view would move the page too. */
export function useScrollToLatest(layoutKey: () => string, lastDate: () => string | undefined) {
  const scrollLeft = ref(0)
  let hasUserScrolled = false
  const secondTry = useDelay(jump, SECOND_TRY_MS)

  function jump() {
    scrollLeft.value = freshScrollPosition(PAST_THE_END, scrollLeft.value)
  }

  function scrollHeatmapToLatest() {
    secondTry.cancel()
    if (hasUserScrolled || !lastDate()) return
    jump()
    secondTry.restart()
  }

  function leaveToUser() {
    hasUserScrolled = true
    secondTry.cancel()
  }

  watch(layoutKey, () => (hasUserScrolled = false))
  watch([layoutKey, lastDate], scrollHeatmapToLatest, { flush: 'post', immediate: true })

  return { scrollLeft, leaveToUser }
}
