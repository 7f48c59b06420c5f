/*
 * Measures the tab strip to decide whether its row overflows and where its popup stands, which is
 * either one tab's menu or the list of tabs. Opening a popup hides it until placePopup has
 * measured the strip. Changes to the tabs, the viewport or the strip's box measure the overflow
 * anew and move an open popup along. Measuring is asynchronous, so a counter lets only the latest
 * overflow measurement write its result.
 */
import { computed, getCurrentInstance, nextTick, onBeforeUnmount, onMounted, ref, watch } from 'vue'
import { useBoxChange } from '@/components/layout/useBoxChange'
import { useViewport } from '@/components/layout/useViewport'
import { currentWindowSize, measureElement } from '@/platform/screen/window'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { overflowListHeight, placeTabMenu, rowOverflows, TAB_MENU_HEIGHT } from './tabStrip'

type Popup = { kind: 'menu'; tabId: string } | { kind: 'list' }

/** What the strip has to measure: whether its row overflows, and where its one popup stands. */
export function useTabStrip(props: { tabs: readonly WorkspaceTab[]; activeId?: string | null }) {
  const owner = getCurrentInstance()?.proxy
  const viewport = useViewport()
  // The random part keeps two mounted strips from finding each other's elements by id.
  const stripId = `next-tabs-${Math.random().toString(36).slice(2)}`
  const rowId = `${stripId}-row`

  const popup = ref<Popup | null>(null)
  const position = ref({ left: 8, top: 34 })
  /** Until then the popup is not shown, or it would be seen jumping. */
  const isPlaced = ref(false)
  const hasOverflow = ref(false)
  let latestMeasurement = 0

  const isListOpen = computed(() => popup.value?.kind === 'list')
  // Looked up afresh from the tabs, so it turns undefined when the tab of the open menu is gone;
  // the watcher below then closes the popup.
  const menuTab = computed(() => {
    const open = popup.value
    return open?.kind === 'menu' ? props.tabs.find(tab => tab.id === open.tabId) : undefined
  })
  // Holds just the fields that trigger a new measurement; as a string it compares by content, so a
  // new array with equal values triggers none.
  const signature = computed(() => JSON.stringify(props.tabs.map(tab => [tab.id, tab.title, tab.dirty, tab.readOnly])))

  async function placePopup() {
    await nextTick()
    const strip = await measureElement(stripId, owner)
    const height = isListOpen.value ? overflowListHeight(props.tabs.length) : TAB_MENU_HEIGHT
    if (strip) position.value = placeTabMenu(strip, currentWindowSize(), height)
    // Set even if the strip could not be measured: the popup then shows at its last position
    // instead of staying hidden.
    isPlaced.value = true
  }

  function openPopup(wanted: Popup) {
    popup.value = wanted
    isPlaced.value = false
    void placePopup()
  }

  function closePopup() {
    popup.value = null
  }

  function toggleMenu(tab: WorkspaceTab) {
    if (menuTab.value?.id === tab.id) closePopup()
    else openPopup({ kind: 'menu', tabId: tab.id })
  }

  function toggleList() {
    if (isListOpen.value) closePopup()
    else openPopup({ kind: 'list' })
  }

  async function measureTabOverflow() {
    // Moves an open popup without resetting isPlaced, so it stays visible meanwhile.
    if (popup.value) void placePopup()
    const measurement = ++latestMeasurement
    await nextTick()
    // Several calls before the next tick end in one measurement, that of the last call.
    if (measurement !== latestMeasurement) return

    const [strip, row] = await Promise.all([measureElement(stripId, owner), measureElement(rowId, owner)])
    if (measurement !== latestMeasurement) return
    if (strip?.width && row?.width) hasOverflow.value = rowOverflows(strip.width, row.width)
    // The workbench was hidden under its popup, which would go on holding the keyboard.
    else if (strip?.width === 0) closePopup()
  }

  watch([signature, viewport.width, viewport.height], measureTabOverflow)
  watch(() => props.activeId, closePopup)
  // Replacing a menu by the list also makes menuTab undefined; without the check for the list, the
  // list would be closed as soon as it opened.
  watch(menuTab, tab => {
    if (!tab && !isListOpen.value) closePopup()
  })
  useBoxChange(stripId, measureTabOverflow)
  onMounted(measureTabOverflow)
  // Raising the counter makes a measurement still under way drop its result.
  onBeforeUnmount(() => latestMeasurement++)

  return { stripId, rowId, hasOverflow, menuTab, isListOpen, position, isPlaced, toggleMenu, toggleList, closePopup }
}
