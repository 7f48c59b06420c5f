import { computed, getCurrentInstance, nextTick, onMounted, ref, watch } from 'vue'
import { useBoxChange } from '@/components/layout/useBoxChange'
import { measureElement } from '@/platform/screen/window'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { isTabInSight } from './tabStrip'

export function tabElementId(index: number): string {
  return `workbench-resource-${index}`
}

/** The `scroll-into-view` of the scroll view with this id, which keeps the active tab in sight. */
export function useActiveTabInSight(
  props: { tabs: readonly WorkspaceTab[]; activeId?: string | null },
  scrollerId: string,
) {
  const owner = getCurrentInstance()?.proxy
  const scrollTarget = ref('')

  const activeElementId = computed(() => {
    const index = props.tabs.findIndex(tab => tab.id === props.activeId)
    return tabElementId(Math.max(0, index))
  })

  async function reveal() {
    // The scroll view acts only on a changed target, and only finds a tab that is already drawn.
    scrollTarget.value = ''
    await nextTick()
    const id = activeElementId.value
    const [tab, scroller] = await Promise.all([measureElement(id, owner), measureElement(scrollerId, owner)])
    // It also moves its target to the left edge, which would pull a tab from under the pointer that chose it.
    const staysPut = tab && scroller && isTabInSight(tab, scroller)
    if (id === activeElementId.value && !staysPut) scrollTarget.value = id
  }

  watch([() => props.activeId, activeElementId], reveal, { flush: 'post' })
  // A hidden strip cannot scroll, and the overflow button takes some of its room.
  useBoxChange(scrollerId, reveal)
  onMounted(reveal)

  return scrollTarget
}
