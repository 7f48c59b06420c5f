import { onScopeDispose, ref, watch } from 'vue'

const PAST_THE_END = 10_000
/** For a layout that settles a little after it was drawn. */
const SECOND_TRY_MS = 64

/** Keeps the newest week of the heatmap in sight. Only sideways: scrolling a cell into view would move the page too. */
export function useScrollToLatest(layoutKey: () => string, lastDate: () => string | undefined) {
  const scrollLeft = ref(0)
  let hasUserScrolled = false
  let secondTry: ReturnType<typeof setTimeout> | undefined

  /** A scroll view ignores the value that it was given last. */
  function jump() {
    scrollLeft.value = scrollLeft.value === PAST_THE_END ? PAST_THE_END + 1 : PAST_THE_END
  }

  function scrollHeatmapToLatest() {
    clearTimeout(secondTry)
    if (hasUserScrolled || !lastDate()) return
    jump()
    secondTry = setTimeout(jump, SECOND_TRY_MS)
  }

  function leaveToUser() {
    hasUserScrolled = true
    clearTimeout(secondTry)
  }

  watch(layoutKey, () => (hasUserScrolled = false))
  watch([layoutKey, lastDate], scrollHeatmapToLatest, { flush: 'post', immediate: true })
  onScopeDispose(() => clearTimeout(secondTry))

  return { scrollLeft, leaveToUser }
}
