import { computed, getCurrentInstance, nextTick, readonly, ref, shallowRef, watch, type Ref } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { measureElement } from '@/platform/screen/window'
import { uniqueId } from '@/utils/uniqueId'
import type { ChatFrame } from '../../chat/useChatFrame'
import type { TurnPlace } from '../useThreadTurns'
import { NEAR_END_PX, type ScrollDirection, type ScrollerHandle, type ScrollPosition } from './scroller'

const MEASURE_DELAY_MS = 80
const TOP_FADE_PX = 12
/** A turn of which no more than this is left in view is not the one being read. */
const READING_MARGIN_PX = 16

/** Valid as an element id, and different for different turns. */
export function turnElementId(turnId: string): string {
  return `next-turn-${turnId.replace(/[^\w-]/g, character => `_${character.charCodeAt(0).toString(16)}_`)}`
}

/** Follows the end of the thread until the user goes elsewhere, and knows which turn is being read. */
export function useThreadScroll(frame: ChatFrame, outline: Readonly<Ref<TurnPlace[]>>, hasNavigator: () => boolean) {
  const owner = getCurrentInstance()?.proxy
  const viewId = uniqueId('next-thread-')
  const contentId = `${viewId}-content`
  const scroller = shallowRef<ScrollerHandle | null>(null)
  const isFollowing = ref(true)
  const isScrolled = ref(false)
  const readingTurnId = ref<string>()

  let direction: ScrollDirection | undefined
  let offset = 0
  let contentHeight = 0
  let viewHeight = 0
  const measuring = useDelay(measure, MEASURE_DELAY_MS)
  /** Rises with everything that makes a measurement under way worthless. */
  let moves = 0

  const rectOf = (id: string) => measureElement(id, owner)
  const followTail = () => scroller.value?.followTail()

  function resumeFollowing(): void {
    moves += 1
    direction = undefined
    readingTurnId.value = undefined
    isFollowing.value = true
    followTail()
  }

  function stopFollowing(): void {
    direction = undefined
    isFollowing.value = false
  }

  function onMoved(moved: ScrollDirection): void {
    direction = moved
    // A thread that fits its view cannot be scrolled down again, so it must not stop following.
    if (moved === 'up' && offset > 0) isFollowing.value = false
  }

  function onNearEnd(): void {
    if (direction === 'down' && !isFollowing.value) resumeFollowing()
  }

  function checkNearEnd(): void {
    if (viewHeight > 0 && contentHeight - offset - viewHeight <= NEAR_END_PX) onNearEnd()
  }

  /** Rows lie in order, so a few measurements find the first one in view among hundreds. */
  async function firstTurnBelow(edge: number): Promise<string | undefined> {
    const places = outline.value
    let [low, high] = [0, places.length - 1]
    while (low < high) {
      const middle = (low + high) >> 1
      const row = await rectOf(turnElementId(places[middle].id))
      if ((row?.bottom ?? 0) > edge) high = middle
      else low = middle + 1
    }
    return places[low]?.id
  }

  async function measure(): Promise<void> {
    const move = moves
    const view = frame.isShown.value ? await rectOf(viewId) : null
    if (!view) return
    viewHeight = view.height ?? 0
    // One jump to the end brings one scroll event, which may have been judged by an old height or by none.
    checkNearEnd()
    // After a jump the chosen turn stays marked, also when it is too near the end to reach the top.
    if (isFollowing.value || !hasNavigator() || !direction) return
    const turnId = await firstTurnBelow((view.top ?? 0) + READING_MARGIN_PX)
    if (move === moves) readingTurnId.value = turnId
  }

  function onScrolled(position: ScrollPosition): void {
    offset = Math.max(0, position.offset)
    contentHeight = position.contentHeight
    isScrolled.value = offset > TOP_FADE_PX
    checkNearEnd()
    measuring.restart()
  }

  /** Brings the top of a turn this far below the top of the view. */
  async function showTurn(turnId: string, distance = 0): Promise<void> {
    const move = ++moves
    stopFollowing()
    readingTurnId.value = turnId
    await nextTick()
    const [row, content] = await Promise.all([rectOf(turnElementId(turnId)), rectOf(contentId)])
    if (move === moves && row && content) scroller.value?.scrollTo((row.top ?? 0) - (content.top ?? 0) - distance)
  }

  /** Keeps the first turn where it is on the screen while `load` puts earlier ones above it. */
  async function keepPlaceDuring(load: () => Promise<void>): Promise<void> {
    const first = outline.value[0]?.id
    const move = moves
    stopFollowing()
    const [row, content] = first ? await Promise.all([rectOf(turnElementId(first)), rectOf(contentId)]) : []
    await load()
    if (move !== moves || !row || !content || outline.value[0]?.id === first) return
    await showTurn(first, (row.top ?? 0) - (content.top ?? 0) - offset)
  }

  watch(frame.pathKey, resumeFollowing)

  return {
    viewId,
    contentId,
    scroller,
    isFollowing: readonly(isFollowing),
    isScrolled: readonly(isScrolled),
    /** While following, the last one. */
    activeTurnId: computed(() =>
      isFollowing.value ? outline.value[outline.value.length - 1]?.id : readingTurnId.value,
    ),
    measureView: () => rectOf(viewId),
    followTail,
    resumeFollowing,
    stopFollowing,
    showTurn,
    keepPlaceDuring,
    onMoved,
    onScrolled,
    onNearEnd,
  }
}
