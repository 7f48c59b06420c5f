import { getCurrentInstance, nextTick, ref, watch, type Ref } from 'vue'
import { freshScrollPosition } from '@/components/layout/scrollPosition'
import { useBoxChange } from '@/components/layout/useBoxChange'
import { useViewport } from '@/components/layout/useViewport'
import { measureElement, type ElementRect } from '@/platform/screen/window'
import { uniqueId } from '@/utils/uniqueId'
import { BLOCK_LINES, lastLineOf, type PlacedBlock } from '../text/blocks'
import { CODE_PADDING, LINE_HEIGHT } from './metrics'

/** Two lines show above the one that is jumped to. */
const JUMP_MARGIN = 2 * LINE_HEIGHT
const BEYOND_THE_END = 999_998

/** Undefined for what is not drawn. */
type Measured = Promise<ElementRect | null> | undefined

interface BlockView {
  measure(): Promise<ElementRect | null>
  /** None while it is far from sight. */
  measureRows(): Promise<ElementRect[]>
}

function request(position: Ref<number>, value: number): void {
  position.value = freshScrollPosition(value, position.value)
}

/** Where the code is scrolled to, and which blocks are near enough to be drawn in full. */
export function useCodeScroll(
  props: { blocks: readonly PlacedBlock[]; wrapLines?: boolean },
  blockView: (key: number) => BlockView | undefined,
) {
  const owner = getCurrentInstance()?.proxy
  const { height: windowHeight } = useViewport()
  const viewId = uniqueId('code-view')
  const contentId = `${viewId}-content`

  const requestedTop = ref(0)
  const requestedLeft = ref(0)
  /** About the first line in sight. It moves a block at a time, so that most scrolling draws nothing. */
  const topLine = ref(1)
  let scrollTop = 0
  let isMeasuring = false

  function isNear(placed: PlacedBlock): boolean {
    const lastNearLine = topLine.value + windowHeight.value / LINE_HEIGHT + 1.5 * BLOCK_LINES
    return lastLineOf(placed) >= topLine.value - BLOCK_LINES / 2 && placed.firstLine <= lastNearLine
  }

  function noteTopLine(line: number): void {
    topLine.value = line - ((line - 1) % BLOCK_LINES)
  }

  /** Wrapped lines have no fixed height, so the first block in sight is found by binary search. */
  async function measureTopLine(): Promise<void> {
    const { blocks } = props
    const view = await measureElement(viewId, owner)
    if (!view?.height) return
    let [low, high] = [0, blocks.length - 1]
    while (low < high) {
      const middle = (low + high) >> 1
      const box = await blockView(blocks[middle].block.key)?.measure()
      if ((box?.bottom ?? Infinity) > (view.top ?? 0)) high = middle
      else low = middle + 1
    }
    topLine.value = blocks[low].firstLine
  }

  async function findTopLine(): Promise<void> {
    if (!props.wrapLines) return noteTopLine(Math.floor(scrollTop / LINE_HEIGHT) + 1)
    if (isMeasuring) return
    isMeasuring = true
    const measuredAt = scrollTop
    await measureTopLine()
    isMeasuring = false
    if (scrollTop !== measuredAt) await findTopLine()
  }

  function noteScroll(event: { detail: { scrollTop: number } }): void {
    scrollTop = Math.max(0, event.detail.scrollTop)
    void findTopLine()
  }

  function scrollToStart(): void {
    scrollTop = 0
    topLine.value = 1
    request(requestedTop, 0)
    request(requestedLeft, 0)
  }

  function scrollToEnd(): void {
    request(requestedTop, BEYOND_THE_END)
  }

  /** `measureMark` gives the place of the selection, once its line is drawn. */
  async function scrollToLine(line: number, measureMark: () => Measured): Promise<void> {
    noteTopLine(line)
    if (!props.wrapLines) request(requestedTop, Math.max(0, LINE_HEIGHT * (line - 1) - JUMP_MARGIN))
    await nextTick()

    const boxes = [measureMark(), measureElement(contentId, owner), measureElement(viewId, owner)]
    const [mark, content, view] = await Promise.all(boxes)
    if (!mark || !content || !view?.width) return
    if (props.wrapLines) {
      request(requestedTop, Math.max(0, (mark.top ?? 0) - (content.top ?? 0) - CODE_PADDING - JUMP_MARGIN))
    } else {
      const fitsUnscrolled = (mark.right ?? 0) - (content.left ?? 0) <= view.width - CODE_PADDING
      request(requestedLeft, fitsUnscrolled ? 0 : Math.max(0, (mark.left ?? 0) - (content.left ?? 0) - view.width / 3))
    }
  }

  /** How far below the top of the view a wrapped line begins. Without a line it is the first one in sight. */
  async function findRow(line?: number) {
    const placed = props.blocks.find(candidate => lastLineOf(candidate) >= (line ?? topLine.value))
    const rows = placed && blockView(placed.block.key)?.measureRows()
    const [view, boxes = []] = await Promise.all([measureElement(viewId, owner), rows])
    const top = view?.top ?? 0
    const index = line ? line - placed!.firstLine : boxes.findIndex(box => (box.bottom ?? 0) > top)
    return boxes[index] && { line: placed!.firstLine + index, top: (boxes[index].top ?? 0) - top }
  }

  /**
   * What is being read stays in its place while another text is drawn, but for the beginning, where new lines show.
   * Call it before the text is drawn; `findAgain` gives the new number of a line.
   */
  async function keepPlace(findAgain: (line: number) => number): Promise<void> {
    const topBefore = scrollTop
    if (topBefore === 0) return
    const row = props.wrapLines ? await findRow() : { line: Math.floor(topBefore / LINE_HEIGHT) + 1, top: 0 }
    if (!row) return
    const line = findAgain(row.line)
    if (!props.wrapLines && line === row.line) return
    noteTopLine(line)
    await nextTick()
    if (!props.wrapLines) return request(requestedTop, topBefore + LINE_HEIGHT * (line - row.line))

    // Some browsers have moved the scroller by themselves, and tell it only later.
    const boxes = [measureElement(contentId, owner), measureElement(viewId, owner)]
    const [now, content, view] = await Promise.all([findRow(line), ...boxes])
    if (now && now.top !== row.top) request(requestedTop, (view?.top ?? 0) - (content?.top ?? 0) + now.top - row.top)
    // The block that was near only by its number may not be the first in sight.
    else await findTopLine()
  }

  watch([() => props.wrapLines, () => props.blocks.length], findTopLine, { flush: 'post' })
  useBoxChange(viewId, findTopLine)

  const ids = { viewId, contentId }
  return {
    ...ids,
    requestedTop,
    requestedLeft,
    isNear,
    noteScroll,
    scrollToStart,
    scrollToEnd,
    scrollToLine,
    keepPlace,
  }
}
