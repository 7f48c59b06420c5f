/*
 * Ties measuring, drawing, tooltip and pinch of one chart to a status of loading, ready or error.
 * The first usable size sets `hasSurface`; the caller then hands the chart to `adoptChart`, and
 * from there both new sizes and new options end in `draw`. Hiding the chart only pauses it,
 * whereas a failure discards it until `retry`. The plain variables belong to the current chart, so
 * `discardChart` has to run before another one is adopted.
 */
import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { isIosApp, isWeixinPlatform } from '@/platform/probes'
import { attempt } from '@/utils/attempt'
import type { Chart, ChartOption, ChartStatus } from '../chartOption'
import { createNativeCanvasCommitter, type NativeCanvasCommitter } from './nativeCommitter'
import { createPinchZoom } from './pinchZoom'
import { resizeChart } from './resizeChart'
import { createTooltipOverlay } from './tooltipOverlay'
import { useChartBox, type BoxSize } from './useChartBox'
import { useOptionFeed } from './useOptionFeed'

interface HostProps {
  option: ChartOption
  height: number
  active: boolean
  pinchZoom: boolean
  resetKey?: unknown
  changesOnly?: boolean
}

interface HostListeners {
  onReady(): void
  onApplied(): void
}

const START_TIMEOUT_MS = 8000
const RESIZE_THRESHOLD_PX = 0.5

const Failures = {
  measuring: '图表无法初始化，请重试',
  starting: '图表初始化失败，请重试',
  committing: '原生图表绘制失败，请重试',
}

/** The life of one chart: a measured box gets a surface, the surface brings a chart, the chart gets the options. */
export function useChartHost(props: HostProps, { onReady, onApplied }: HostListeners) {
  const status = ref<ChartStatus>('loading')
  const errorMessage = ref('')
  const hasSurface = ref(false)

  let chart: Chart | null = null
  let committer: NativeCanvasCommitter | null = null
  let hasPicture = false
  // True on iOS from adoption until the first commit: a chart that has its option is not yet on
  // the screen there.
  let awaitsFirstCommit = false
  let isCollapsed = false
  // Stays set while the box has no size, because `fitTo` returns before clearing it.
  let mustResize = false
  let watchdog: ReturnType<typeof setTimeout> | undefined

  const isPageVisible = usePageVisible()
  const isActive = computed(() => props.active && isPageVisible.value)
  const canPinch = computed(() => props.pinchZoom && !isWeixinPlatform())

  const overlay = createTooltipOverlay()
  const pinch = createPinchZoom(() => (isActive.value && canPinch.value ? chart : null))
  // A collapsed box is measured first; if it has a size again, `fitTo` goes on to draw the option.
  const feed = useOptionFeed(props, overlay, () => (isCollapsed ? box.measure() : draw()))
  const box = useChartBox({
    isWanted: () => isActive.value && status.value !== 'error',
    onMeasured: fitTo,
    onFailure: () => fail(Failures.measuring),
  })

  function setStatus(next: ChartStatus) {
    if (next === status.value) return
    clearTimeout(watchdog)
    status.value = next
    if (next === 'ready') onReady()
  }

  // Counts only while a surface exists and the status is loading. `pause` stops it, so time spent
  // hidden does not count, and coming back grants the full 8 seconds again.
  function armWatchdog() {
    clearTimeout(watchdog)
    if (!hasSurface.value || status.value !== 'loading') return
    watchdog = setTimeout(failToStart, START_TIMEOUT_MS)
  }

  function pause() {
    clearTimeout(watchdog)
    box.cancel()
    overlay.hide()
    pinch.cancel()
  }

  function discardChart() {
    pause()
    committer?.stop()
    chart = committer = null
    hasSurface.value = hasPicture = false
    // The next chart starts empty and needs the whole option, not just the changes since the last
    // one.
    feed.startOver()
  }

  function fail(message: string) {
    discardChart()
    errorMessage.value = message
    setStatus('error')
  }

  function failToStart() {
    fail(Failures.starting)
  }

  function retry() {
    discardChart()
    setStatus('loading')
    if (isActive.value) box.scheduleRemeasure()
  }

  function checkReady() {
    if (isActive.value && hasPicture && !awaitsFirstCommit) setStatus('ready')
  }

  function draw() {
    // This check must come before `feed.take`, which marks the option as handed over; a hidden
    // chart would otherwise lose it.
    if (!chart || !isActive.value) return
    const change = feed.take()
    // Nothing new is normal here: the remeasuring after a replacement ends in `draw` again, and
    // this return stops the cycle.
    if (!change) return checkReady()

    try {
      chart.setOption(change.option, { notMerge: change.replaces })
    } catch {
      // A chart keeps its last picture. Without one the user would face an empty box and no word.
      if (!hasPicture) return failToStart()
    }
    hasPicture = true
    committer?.afterMutation()
    if (change.replaces) {
      overlay.hide()
      box.scheduleRemeasure()
    }
    onApplied()
    checkReady()
  }

  function fitTo(size: BoxSize | null) {
    isCollapsed = !size
    if (!size) return
    if (!hasSurface.value) {
      // There is no chart to fit yet. Its surface has to appear first and then call `adoptChart`,
      // which does the first draw.
      hasSurface.value = true
      return armWatchdog()
    }
    if (!chart) return

    const change = Math.max(Math.abs(size.width - chart.getWidth()), Math.abs(size.height - chart.getHeight()))
    // A chart 300 px wide ignores a measured 300.3 but follows 300.5. `mustResize` skips this
    // comparison after the chart was hidden.
    if (mustResize || change >= RESIZE_THRESHOLD_PX) {
      attempt(() => chart && resizeChart(chart, size))
      committer?.afterMutation()
    }
    mustResize = false
    draw()
  }

  function noteCommit() {
    awaitsFirstCommit = false
    checkReady()
  }

  /** The surface has made its chart, and disposes of it when it is unmounted. */
  function adoptChart(created: Chart) {
    // The chart may arrive after its surface was given up, and must not be revived then.
    if (!hasSurface.value) return
    chart = created
    mustResize = false
    // The size stays the same; the call is for the pixel ratio, which `resizeChart` fits on this
    // platform.
    if (isWeixinPlatform()) resizeChart(chart, { width: chart.getWidth(), height: chart.getHeight() })
    awaitsFirstCommit = isIosApp()
    // Has to listen before the `draw` below, so that the first render gets committed and
    // `noteCommit` can lead to ready.
    if (awaitsFirstCommit) committer = createNativeCanvasCommitter(chart, noteCommit, () => fail(Failures.committing))
    // Also answers the `hideTip` that a starting pinch dispatches.
    chart.on('hideTip', overlay.hide)
    chart.on('globalout', overlay.hide)
    draw()
  }

  watch(
    isActive,
    active => {
      if (!active) return pause()
      // A native canvas may have lost its picture while it was hidden.
      mustResize = true
      armWatchdog()
      box.scheduleRemeasure()
    },
    { flush: 'post' },
  )
  watch(() => props.height, box.measure)
  onBeforeUnmount(discardChart)

  return {
    id: box.id,
    status,
    errorMessage,
    hasSurface,
    overlay,
    pinch,
    adoptChart,
    failToStart,
    retry,
    getChart: () => chart,
    resize: () => void box.measure(),
  }
}
