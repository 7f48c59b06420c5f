import { getCurrentInstance, nextTick, onBeforeUnmount, onMounted, readonly, ref, watch } from 'vue'
import { measureElement, positiveLength, type ElementRect } from '@/platform/screen/window'
import { useSidebarCollapsed } from './useSidebarCollapsed'
import { useViewport } from './useViewport'

interface MeasuredPanelOptions {
  /** Whether the element is shown now. */
  active(): boolean
  /** Values whose change may change the element's size. The window's size and the sidebar are known already. */
  layout(): readonly unknown[]
}

/** After the first attempt at the next tick: late layout, and the middle and the end of a transition. */
const REMEASURE_DELAYS_MS = [64, 180, 360]

let panelCount = 0

/** Measures the element that the caller gives the returned `id`, whenever its layout may have changed. */
export function useMeasuredPanel(options: MeasuredPanelOptions) {
  const id = `mirt-measured-panel-${++panelCount}`
  const owner = getCurrentInstance()?.proxy
  const viewport = useViewport()
  const isSidebarCollapsed = useSidebarCollapsed()
  const width = ref(0)
  const height = ref(0)

  let isMounted = false
  let currentPass = 0
  let latestQuery = 0
  let timers: ReturnType<typeof setTimeout>[] = []

  function cancelPass() {
    currentPass++
    latestQuery++
    timers.forEach(timer => clearTimeout(timer))
    timers = []
  }

  function accept(rect: ElementRect) {
    const measuredWidth = positiveLength(rect.width)
    const measuredHeight = positiveLength(rect.height)
    // An element that has collapsed for a moment says nothing about the size it is going to have.
    if (!measuredWidth || (rect.height !== undefined && !measuredHeight)) return
    width.value = measuredWidth
    if (measuredHeight) height.value = measuredHeight
  }

  async function query(pass: number) {
    if (pass !== currentPass || !options.active()) return
    const thisQuery = ++latestQuery
    const rect = await measureElement(id, owner)
    if (rect && thisQuery === latestQuery && options.active()) accept(rect)
  }

  function measure() {
    cancelPass()
    if (!options.active()) {
      width.value = 0
      height.value = 0
      return
    }
    if (!isMounted) return

    const pass = currentPass
    void nextTick(() => query(pass))
    timers = REMEASURE_DELAYS_MS.map(delay => setTimeout(() => query(pass), delay))
  }

  watch(
    () => [
      options.active(),
      viewport.width.value,
      viewport.height.value,
      isSidebarCollapsed.value,
      ...options.layout(),
    ],
    (now, before) => {
      // The list is a new one each time, also when every item stayed.
      if (now.length !== before.length || now.some((item, index) => !Object.is(item, before[index]))) measure()
    },
    { flush: 'post' },
  )
  onMounted(() => {
    isMounted = true
    measure()
  })
  onBeforeUnmount(() => {
    isMounted = false
    cancelPass()
  })

  return { id, width: readonly(width), height: readonly(height), measure }
}
