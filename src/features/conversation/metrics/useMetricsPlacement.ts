/*
 * Places a popup beside its anchor in two steps: a provisional box gives the content its width,
 * then place() measures the content and computes the final box from its height. If nothing can be
 * measured, the caller is told and isPlaced is left as it was.
 */
import { getCurrentInstance, nextTick, ref } from 'vue'
import { panelViewport } from '@/components/popups/panelViewport'
import { placeAnchoredPanel, type AnchorRect } from '@/components/popups/placement'
import { useRequestGuard } from '@/stores/requestGuard'
import { uniqueId } from '@/utils/uniqueId'
import { clamp } from '@/utils/values'
import { measureElementRect } from './measureElementRect'

const WIDTH = 500
const MAX_HEIGHT = 680
/**
 * Added to the measured content height, so a content of 300.4 asks for 303.
 */
const BORDERS = 2

/** The popup stays unseen until its content, the element `contentId`, has been measured at the popup's width. */
export function useMetricsPlacement(anchor: () => AnchorRect, onUnmeasurable: () => void) {
  const contentId = uniqueId('next-run-metrics-content')
  const owner = getCurrentInstance()?.proxy
  const guard = useRequestGuard()
  const box = ref(boxFor(1))
  const isPlaced = ref(false)

  function boxFor(wantedHeight: number) {
    const height = clamp(wantedHeight, 1, MAX_HEIGHT)
    const { left, top, width, maxHeight } = placeAnchoredPanel(anchor(), panelViewport(), height, 'start', WIDTH)
    return { left: `${left}px`, top: `${top}px`, width: `${width}px`, maxHeight: `${maxHeight}px` }
  }

  async function place() {
    // Begun before the waits, so that a placement no longer wanted by their end changes nothing.
    const isWanted = guard.begin()
    await nextTick()
    const content = await measureElementRect(contentId, owner)
    if (!isWanted()) return
    if (!content) return onUnmeasurable()
    box.value = boxFor(Math.ceil(content.height) + BORDERS)
    isPlaced.value = true
  }

  return { contentId, box, isPlaced, place }
}
