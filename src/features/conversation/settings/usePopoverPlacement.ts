import { computed, getCurrentInstance, nextTick, shallowRef, watch, type CSSProperties } from 'vue'
import { useViewport } from '@/components/layout/useViewport'
import { panelViewport } from '@/components/popups/panelViewport'
import { placeAnchoredPanel } from '@/components/popups/placement'
import { useDelay } from '@/components/timing/useDelay'
import { measureElement } from '@/platform/screen/window'
import { useRequestGuard } from '@/stores/requestGuard'

const SECOND_PASS_MS = 64
const BORDERS = 2

interface PopoverInputs {
  contentId: string
  /** The trigger of the open panel; none while the popover is closed. */
  anchorId(): string | undefined
  alignment(): 'start' | 'end'
  /** Changes whenever the trigger may have moved. */
  layout(): unknown
}

/** The popover is laid out unseen, measured, and then put beside its trigger. */
export function usePopoverPlacement(inputs: PopoverInputs) {
  const owner = getCurrentInstance()?.proxy
  const viewport = useViewport()
  const guard = useRequestGuard(inputs.anchorId)
  const placement = shallowRef<CSSProperties | null>(null)
  const secondPass = useDelay(measureAndPlace, SECOND_PASS_MS)

  async function measureAndPlace() {
    const isWanted = guard.begin()
    const anchorId = inputs.anchorId()
    if (!anchorId) return
    const [anchor, content] = await Promise.all([anchorId, inputs.contentId].map(id => measureElement(id, owner)))
    const { left = 0, top = 0, width, height } = anchor ?? {}
    if (!isWanted() || !width || !height || !content?.height) return

    const room = panelViewport()
    const placed = placeAnchoredPanel({ left, top, width, height }, room, content.height + BORDERS, inputs.alignment())
    placement.value = {
      left: `${placed.left}px`,
      width: `${placed.width}px`,
      maxHeight: `${placed.maxHeight}px`,
      // Held by the edge at the trigger, it grows away from it.
      ...(placed.side === 'top'
        ? { bottom: `${room.height - placed.top - placed.height}px` }
        : { top: `${placed.top}px` }),
    }
  }

  function placeSettingsPopover() {
    secondPass.cancel()
    if (!inputs.anchorId()) return
    void nextTick(measureAndPlace)
    secondPass.restart()
  }

  watch(inputs.anchorId, () => (placement.value = null), { flush: 'sync' })
  watch([inputs.anchorId, inputs.layout, viewport.width, viewport.height], placeSettingsPopover, { flush: 'post' })

  return {
    isPlaced: computed(() => placement.value !== null),
    style: computed((): CSSProperties => placement.value ?? { top: 0, left: 0, visibility: 'hidden' }),
    placeSettingsPopover,
  }
}
