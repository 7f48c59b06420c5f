import { computed, reactive, ref, watch } from 'vue'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import { useViewport } from '@/components/layout/useViewport'
import { isH5Platform } from '@/platform/probes'
import { readRawStorage, writeRawStorage } from '@/platform/storage'
import type { NextStore } from '@/stores/next'
import { attempt } from '@/utils/attempt'
import { clamp } from '@/utils/values'
import {
  isCrampedWindow,
  maxSidebarWidthFor,
  MIN_SIDEBAR_WIDTH,
  sectionWidthFor,
  sidebarWidthFromStored,
  sidebarWidthToStored,
} from './widths'

const SIDEBAR_WIDTH_KEY = 'mirt.sidebar_width_rem'

export type Frame = ReturnType<typeof useFrame>

/** The window, the sidebar or drawer, and the width that they leave to the sections. */
export function useFrame(next: NextStore) {
  const { width: windowWidth, isWide } = useViewport()
  const isCollapsed = useSidebarCollapsed()
  const drawerOpen = ref(false)
  // Kept apart from the width in force, so that the sidebar grows back with the window.
  const sidebarWidthRequest = ref(sidebarWidthFromStored(attempt(() => readRawStorage(SIDEBAR_WIDTH_KEY))))

  const maxSidebarWidth = computed(() => maxSidebarWidthFor(windowWidth.value))
  const sidebarWidth = computed(() => clamp(sidebarWidthRequest.value, MIN_SIDEBAR_WIDTH, maxSidebarWidth.value))
  const isCramped = computed(() => isWide.value && isCrampedWindow(windowWidth.value))
  const sectionWidth = computed(() =>
    sectionWidthFor({
      windowWidth: windowWidth.value,
      isWide: isWide.value,
      isCollapsed: isCollapsed.value,
      sidebarWidth: sidebarWidth.value,
    }),
  )

  function resizeSidebar(width: number) {
    sidebarWidthRequest.value = width
  }

  function saveSidebarWidth() {
    attempt(() => writeRawStorage(SIDEBAR_WIDTH_KEY, sidebarWidthToStored(sidebarWidthRequest.value)))
  }

  /** Outside the web a wide window is a tablet or a phone on its side, where charts need all the room. */
  function makeRoomForCharts() {
    const showsCharts = next.currentPage === 'trading' || next.currentPage === 'market'
    if (showsCharts && isWide.value && !isH5Platform()) isCollapsed.value = true
  }

  watch([() => next.currentPage, windowWidth], makeRoomForCharts, { immediate: true })
  watch(isWide, wide => {
    if (wide) drawerOpen.value = false
  })

  return reactive({
    windowWidth,
    isWide,
    isCollapsed,
    isCramped,
    drawerOpen,
    sidebarWidth,
    maxSidebarWidth,
    sectionWidth,
    resizeSidebar,
    saveSidebarWidth,
  })
}
