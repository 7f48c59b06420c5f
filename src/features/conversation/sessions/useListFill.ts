import { getCurrentInstance, watch } from 'vue'
import { useBoxChange } from '@/components/layout/useBoxChange'
import { measureElement } from '@/platform/screen/window'
import type { SessionPaging } from './useSessionPaging'

/** How near to its end the list asks for the next page. */
export const END_DISTANCE_PX = 80

/**
 * The scroll area reports its end only on a scroll towards it: not when one page does not fill it, not when the list
 * has become shorter, and not again after the list was too busy to listen. So it is measured whenever a page may load.
 * The caller gives the area and its content the returned ids.
 */
export function useListFill(listName: string, { canLoad, loadMore }: SessionPaging) {
  const owner = getCurrentInstance()?.proxy
  const areaId = `${listName}-area`
  const contentId = `${listName}-content`

  async function fill() {
    if (!canLoad.value) return
    const [area, content] = await Promise.all([measureElement(areaId, owner), measureElement(contentId, owner)])
    if (!area?.height || !content?.height) return
    const belowSight = (content.top ?? 0) + content.height - (area.top ?? 0) - area.height
    if (belowSight <= END_DISTANCE_PX) await loadMore()
  }

  watch(canLoad, fill, { flush: 'post' })
  useBoxChange(areaId, fill)

  return { areaId, contentId }
}
