import { getCurrentInstance, shallowRef, watch } from 'vue'
import { measureElement, type ElementRect } from '@/platform/screen/window'
import { useRequestGuard } from '@/stores/requestGuard'
import { uniqueId } from '@/utils/uniqueId'

const MARGIN_PX = 16
/** Three rows. */
const MIN_HEIGHT_PX = 140

/** The thread cuts off what reaches beyond it, so the suggestions open on the side of the editor that has more room. */
export function useMenuRoom(isOpen: () => boolean, measureThread: () => Promise<ElementRect | null>) {
  const editorId = uniqueId('message-editor-')
  const owner = getCurrentInstance()?.proxy
  const guard = useRequestGuard()
  const room = shallowRef({ isBelow: false, height: MIN_HEIGHT_PX })

  watch(isOpen, async open => {
    const isWanted = guard.begin()
    if (!open) return
    const [editor, thread] = await Promise.all([measureElement(editorId, owner), measureThread()])
    if (!isWanted() || !editor || !thread) return
    const above = (editor.top ?? 0) - (thread.top ?? 0)
    const below = (thread.bottom ?? 0) - (editor.bottom ?? 0)
    room.value = { isBelow: below > above, height: Math.max(MIN_HEIGHT_PX, above - MARGIN_PX, below - MARGIN_PX) }
  })

  return { editorId, room }
}
