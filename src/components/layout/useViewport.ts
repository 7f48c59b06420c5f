import { computed, readonly, ref } from 'vue'
import { currentWindowSize, onWindowResize, type WindowSize } from '@/platform/screen/window'

/** The one breakpoint of the app. Style sheets that need it write `(min-width: 760px)`. */
const WIDE_MIN_WIDTH = 760

// 0 until first read; once known, a side never falls back to 0.
const viewportWidth = ref(0)
const viewportHeight = ref(0)
let isTracking = false

const viewport = {
  width: readonly(viewportWidth),
  height: readonly(viewportHeight),
  isWide: computed(() => viewportWidth.value >= WIDE_MIN_WIDTH),
}

export function readWindowSize(): void {
  const { width, height } = currentWindowSize()
  if (width) viewportWidth.value = width
  if (height) viewportHeight.value = height
}

function followResize({ width, height }: WindowSize) {
  if (width) viewportWidth.value = width
  else readWindowSize()
  if (height) viewportHeight.value = height
}

export function ensureWindowTracking(): void {
  if (viewportWidth.value <= 0) readWindowSize()
  if (!isTracking) isTracking = onWindowResize(followResize) !== null
}

/** The window's size in logical pixels, shared by the whole app. */
export function useViewport() {
  ensureWindowTracking()
  return viewport
}
