/*
 * Fits an open menu into the visible part of the window and scrolls its list just far enough to
 * show the active option. A change in what is shown, in the space around it or in the height limit
 * starts a new layout, which waits for the render, measures the elements by id and gives up if a
 * newer one has begun. The scroll position is shared by the layout, the scroll events and the edge
 * fades, and starts from the top whenever the menu opens for something else.
 */
import { computed, getCurrentInstance, nextTick, ref, watch } from 'vue'
import { freshScrollPosition } from '@/components/layout/scrollPosition'
import { useViewport } from '@/components/layout/useViewport'
import { panelViewport } from '@/components/popups/panelViewport'
import { measureElement, type ElementRect } from '@/platform/screen/window'
import { useRequestGuard } from '@/stores/requestGuard'
import { clamp } from '@/utils/values'

const MAX_HEIGHT = 360
const TOP_MARGIN = 8
const FADE_HEIGHT = 20

interface MenuLayoutInputs {
  menuId: string
  /** Names what the menu is open for; undefined while it is closed. */
  signature(): string | undefined
  activeId(): string | undefined
  /** Changes whenever the list's content does. */
  content(): unknown
  availableHeight(): number
  keyboardHeight(): number
}

/** How far a list has to scroll to show the option clear of its faded edges. */
function distanceToReveal(list: ElementRect, option: ElementRect): number {
  // At most 20, less when the option nearly fills the list: a list of 50 and an option of 40 leave
  // 5 on each side. Without that limit, clearing one edge would push the option into the other.
  const margin = clamp(((list.height ?? 0) - (option.height ?? 0)) / 2, 0, FADE_HEIGHT)
  // Negative means scroll up. For a list from 100 to 400 and an option from 390 to 430, `above` is
  // 270 and `below` is 50, so the list moves down by 50.
  const above = (option.top ?? 0) - (list.top ?? 0) - margin
  const below = (option.bottom ?? 0) - (list.bottom ?? 0) + margin
  return above < 0 ? above : Math.max(0, below)
}

/** Keeps the menu inside the window and its highlighted row in sight. */
export function useMenuLayout(inputs: MenuLayoutInputs) {
  const owner = getCurrentInstance()?.proxy
  const viewport = useViewport()
  const guard = useRequestGuard()

  const maxHeight = ref(MAX_HEIGHT)
  /** Where the list is, and where it was last told to be. */
  const scrolled = ref(0)
  const scrollTarget = ref(0)
  const scrollRange = ref(0)

  function scrollTo(position: number) {
    if (Math.abs(position - scrolled.value) < 1) return
    scrollTarget.value = freshScrollPosition(position, scrollTarget.value)
    scrolled.value = position
  }

  async function layoutSuggestionMenu() {
    const isWanted = guard.begin()
    await nextTick()
    // The menu may have closed during the tick.
    if (inputs.signature() === undefined) return
    const { menuId } = inputs
    const activeId = inputs.activeId()
    const [menu, list, content, option] = await Promise.all(
      [menuId, `${menuId}-scroll`, `${menuId}-content`, activeId].map(id => (id ? measureElement(id, owner) : null)),
    )
    if (!isWanted() || !menu?.height) return

    const { height, safeTop = 0 } = panelViewport()
    // The menu's own bottom or the keyboard's top, whichever is higher on the screen. With a
    // window of 800, a keyboard of 300, a menu bottom of 490 and a safe top of 40, 490 - 40 - 8 =
    // 442 remains, which is cut to 360. An available height of 0 sets no limit.
    const bottom = Math.min(menu.bottom ?? Infinity, height - inputs.keyboardHeight())
    maxHeight.value = clamp(
      bottom - safeTop - TOP_MARGIN,
      1,
      Math.min(MAX_HEIGHT, inputs.availableHeight() || Infinity),
    )
    if (!list || !content) return

    scrollRange.value = Math.max(0, (content.height ?? 0) - (list.height ?? 0))
    // Content slides up as the list scrolls: a list top of 100 and a content top of 40 mean 60 px
    // scrolled.
    scrolled.value = (list.top ?? 0) - (content.top ?? 0)
    if (option) scrollTo(clamp(scrolled.value + distanceToReveal(list, option), 0, scrollRange.value))
  }

  function onScroll(event: { detail: { scrollTop: number } }) {
    scrolled.value = event.detail.scrollTop
  }

  watch(inputs.signature, signature => {
    if (signature === undefined) scrollTarget.value = scrolled.value = 0
    else scrollTo(0)
    scrollRange.value = 0
  })
  // `maxHeight` is watched although the layout sets it, because a new limit resizes the list and
  // calls for another measurement. This ends once the value stays the same.
  watch(
    [
      inputs.signature,
      inputs.activeId,
      inputs.content,
      inputs.availableHeight,
      inputs.keyboardHeight,
      viewport.width,
      viewport.height,
      maxHeight,
    ],
    layoutSuggestionMenu,
    { immediate: true },
  )

  return {
    maxHeight,
    scrollTarget,
    topFade: computed(() => clamp(scrolled.value / FADE_HEIGHT, 0, 1)),
    bottomFade: computed(() => clamp((scrollRange.value - scrolled.value) / FADE_HEIGHT, 0, 1)),
    onScroll,
  }
}
