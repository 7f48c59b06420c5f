import { computed, getCurrentInstance, nextTick, ref, watch } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { watchNearViewport } from '@/platform/screen/elementWatch'

interface VisibilityOptions {
  active(): boolean
  /** Counts as in sight wherever it lies. */
  eager?(): boolean
}

/** Enough for a chart to be drawn by the time it scrolls in. */
const MARGIN_PX = 120

/** Whether the element that the caller gives the returned `id` is in sight, or about to be. */
export function useViewportVisibility({ active, eager = () => false }: VisibilityOptions) {
  const instance = getCurrentInstance()
  const id = `research-viewport-${instance?.uid}`
  const isPageVisible = usePageVisible()
  const isNear = ref(false)
  const isShown = computed(() => active() && isPageVisible.value)

  watch(
    () => isShown.value && !eager(),
    async (mustObserve, _, onCleanup) => {
      if (!mustObserve) return
      let isOver = false
      let release: (() => void) | undefined = undefined
      onCleanup(() => {
        isOver = true
        isNear.value = false
        release?.()
      })

      await nextTick()
      if (isOver) return
      release = watchNearViewport(id, instance?.proxy, MARGIN_PX, near => {
        if (!isOver) isNear.value = near
      })
    },
    { flush: 'post' },
  )

  return { id, visible: computed(() => isShown.value && (eager() || isNear.value)) }
}
