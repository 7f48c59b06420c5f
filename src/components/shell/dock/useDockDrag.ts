/*
 * Turns touches on the floating button into its top, and keeps the chosen place in storage as a
 * share of the allowed range. A drag runs through `startTouch`, `moveTouch` and `endTouch`; the
 * click handler then asks `consumeClick` whether to ignore the click. `top` follows the dragged
 * place while there is one, and otherwise rests by the saved ratio. A change of the window or of
 * visibility abandons the drag.
 */
import { computed, ref } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { readRawStorage, writeRawStorage } from '@/platform/storage'
import { attempt } from '@/utils/attempt'
import { clamp, isFiniteNumber } from '@/utils/values'
import { dockRange, ratioOf, restingTop } from './dockGeometry'
import { useDockSurroundings } from './useDockSurroundings'

const STORAGE_KEY = 'mirt.chat.dock-top-ratio'
/** A tapping finger never stands quite still. */
const DRAG_THRESHOLD = 6
/** Some web views send a click after a drag, and late. */
const CLICK_AFTER_DRAG_MS = 500

interface Touches {
  touches?: ArrayLike<{ clientY?: number; pageY?: number }>
}

function readSavedRatio(): number | null {
  // A number out of range is clamped, so 7 reads as 1; anything but a finite number counts as not
  // saved.
  const stored = attempt(() => readRawStorage(STORAGE_KEY))
  return isFiniteNumber(stored) ? clamp(stored, 0, 1) : null
}

function fingerY({ touches }: Touches): number | undefined {
  return [touches?.[0]?.clientY, touches?.[0]?.pageY].find(Number.isFinite)
}

/** The height of the floating button, and the touches that change it. */
export function useDockDrag(isVisible: () => boolean) {
  const surroundings = useDockSurroundings(isVisible, abandonDrag)
  const savedRatio = ref(readSavedRatio())
  const draggedTop = ref<number | null>(null)
  const isDragging = ref(false)
  let start: { y: number; top: number } | null = null
  let swallowsClick = false
  const settling = useDelay(acceptClicks, CLICK_AFTER_DRAG_MS)

  const range = computed(() => dockRange(surroundings.value))
  const top = computed(() => {
    if (draggedTop.value === null) return restingTop(surroundings.value, savedRatio.value)
    return clamp(draggedTop.value, range.value.minimum, range.value.maximum)
  })

  function acceptClicks() {
    settling.cancel()
    swallowsClick = false
  }

  function abandonDrag() {
    start = null
    isDragging.value = false
    draggedTop.value = null
  }

  function startTouch(event: Touches) {
    const y = fingerY(event)
    if (y === undefined) return
    // A new touch ends the wait for a late click, so a quick tap after a drag is not swallowed.
    acceptClicks()
    start = { y, top: top.value }
    isDragging.value = false
  }

  function moveTouch(event: Touches) {
    const y = fingerY(event)
    if (!start || y === undefined) return
    if (!isDragging.value && Math.abs(y - start.y) < DRAG_THRESHOLD) return
    isDragging.value = true
    swallowsClick = true
    // Kept unclamped, since `top` clamps it: a finger that overshot the end must come back before
    // the button moves again.
    draggedTop.value = start.top + y - start.y
  }

  function endTouch() {
    // `draggedTop` stays set, so the button does not jump to the rounded ratio, or to the middle
    // of a low window.
    start = null
    if (!isDragging.value) return
    isDragging.value = false
    savedRatio.value = ratioOf(top.value, range.value)
    attempt(() => writeRawStorage(STORAGE_KEY, savedRatio.value))
    settling.restart()
  }

  /** True for the one click that only ends a drag. */
  function consumeClick(): boolean {
    const belongsToDrag = swallowsClick
    acceptClicks()
    return belongsToDrag
  }

  return { top, isDragging, startTouch, moveTouch, endTouch, consumeClick }
}
