/*
 * Supplies the window height, the layer's rectangle and the screen edges from which the dock's
 * range is computed. Measuring is asynchronous, so each run takes a number and gives up once a
 * newer run or the unmounting has raised it. Until the first result, layer and edges hold their
 * empty defaults.
 */
import { computed, getCurrentInstance, nextTick, onBeforeUnmount, onMounted, shallowRef, watch } from 'vue'
import { useViewport } from '@/components/layout/useViewport'
import { currentScreenEdges, measureElement, positiveLength, type ScreenEdges } from '@/platform/screen/window'
import type { DockSurroundings } from './dockGeometry'

export const DOCK_LAYER_ID = 'next-workspace-dock-layer'

/** Measures the dock's layer whenever the window or `isVisible` changes, and tells `onChange` first. */
export function useDockSurroundings(isVisible: () => boolean, onChange: () => void) {
  const owner = getCurrentInstance()?.proxy
  const viewport = useViewport()
  const layer = shallowRef({ top: 0, height: 0 })
  const edges = shallowRef<ScreenEdges>({})
  let latestMeasurement = 0

  async function measure() {
    const measurement = ++latestMeasurement
    await nextTick()
    if (measurement !== latestMeasurement) return
    edges.value = currentScreenEdges()
    // The edges are already up to date here; a wide window or a hidden dock just keeps the last
    // layer.
    if (viewport.isWide.value || !isVisible()) return

    const rect = await measureElement(DOCK_LAYER_ID, owner)
    if (measurement !== latestMeasurement || !rect) return
    // A top of 0 is a real place, though `positiveLength` does not pass it. An unusable value
    // keeps the one before.
    const top = rect.top === 0 ? 0 : positiveLength(rect.top)
    layer.value = { top: top ?? layer.value.top, height: positiveLength(rect.height) ?? layer.value.height }
  }

  watch([viewport.width, viewport.height, isVisible], () => {
    onChange()
    void measure()
  })
  onMounted(measure)
  onBeforeUnmount(() => latestMeasurement++)

  return computed<DockSurroundings>(() => ({
    windowHeight: viewport.height.value,
    layer: layer.value,
    edges: edges.value,
  }))
}
