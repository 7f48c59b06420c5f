import { getCurrentInstance, watch } from 'vue'
import { useBoxChange } from '@/components/layout/useBoxChange'
import { measureElement } from '@/platform/window'
import type { NextStore } from '@/stores/next'

/**
 * In a tall window one page may not fill the scroll area, and an area that cannot scroll never reports its end.
 * The caller gives the area and its content the returned ids.
 */
export function useListFill(next: NextStore, listName: string, loadMore: () => unknown) {
  const owner = getCurrentInstance()?.proxy
  const areaId = `${listName}-area`
  const contentId = `${listName}-content`

  async function fill() {
    if (!next.hasMoreSessions) return
    const [area, content] = await Promise.all([measureElement(areaId, owner), measureElement(contentId, owner)])
    if (area?.height && content?.height && content.height < area.height) loadMore()
  }

  watch(() => next.sessions, fill, { flush: 'post' })
  useBoxChange(areaId, fill)

  return { areaId, contentId }
}
