import { getCurrentInstance, nextTick, onBeforeUnmount, onMounted, watch } from 'vue'
import { useBoxChange } from '@/components/layout/useBoxChange'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import { useDelay } from '@/components/timing/useDelay'
import { measureElement, onWindowResize, positiveLength } from '@/platform/screen/window'

export interface BoxSize {
  width: number
  height: number
}

interface ChartBoxOptions {
  isWanted(): boolean
  /** Null while the box has no size, as under a hidden parent. */
  onMeasured(size: BoxSize | null): void
  onFailure(): void
}

/** Outside the web nothing says when a layout has settled, so the box is asked again while it may still move. */
const REMEASURE_DELAYS_MS = [0, 50, 160, 320]
const SIDEBAR_SETTLE_MS = 340

const toHundredth = (length = 0) => positiveLength(Math.round(length * 100) / 100)

/** Measures the element that the caller gives the returned `id`, whenever its size may have changed. */
export function useChartBox({ isWanted, onMeasured, onFailure }: ChartBoxOptions) {
  const instance = getCurrentInstance()
  const id = `chart-canvas-${instance?.uid}`
  let latestQuery = 0
  let remeasureTimers: ReturnType<typeof setTimeout>[] = []
  const afterSidebarMoved = useDelay(measure, SIDEBAR_SETTLE_MS)
  let releaseWindow: (() => void) | null = null

  /** The newest query wins and none waits for another, so a lost answer cannot block those after it. */
  async function measure() {
    const query = ++latestQuery
    const isCurrent = () => query === latestQuery && isWanted()
    await nextTick()
    if (!isCurrent()) return
    const rect = await measureElement(id, instance?.proxy, onFailure)
    if (!isCurrent()) return
    const [width, height] = [toHundredth(rect?.width), toHundredth(rect?.height)]
    onMeasured(width && height ? { width, height } : null)
  }

  function cancel() {
    latestQuery++
    remeasureTimers.forEach(timer => clearTimeout(timer))
  }

  function scheduleRemeasure() {
    cancel()
    remeasureTimers = REMEASURE_DELAYS_MS.map(delay => setTimeout(measure, delay))
  }

  useBoxChange(id, measure)
  watch(useSidebarCollapsed(), afterSidebarMoved.restart)
  onMounted(() => (releaseWindow = onWindowResize(measure)))
  onBeforeUnmount(() => {
    cancel()
    releaseWindow?.()
  })

  return { id, measure, scheduleRemeasure, cancel }
}
