import { reactive } from 'vue'
import { freshScrollPosition } from '@/components/layout/scrollPosition'

type Scroller = 'table' | 'bar'

const TOLERANCE_PX = 0.5

/** One horizontal position for a table and the bar under it. */
export function useSharedScroll() {
  /** The position that each is set to. The one that the user drags is not set: that would stop its momentum. */
  const scrollLeft = reactive({ table: 0, bar: 0 })
  const expectsEcho = { table: false, bar: false }
  let offset = 0

  function follow(source: Scroller, reported: number) {
    const position = Math.max(0, reported)
    const isNear = (other: number) => Math.abs(position - other) <= TOLERANCE_PX
    // A scroller also reports a move that it was set to. The user may have dragged the other one further by then.
    const isEcho = expectsEcho[source] && isNear(scrollLeft[source])
    expectsEcho[source] = false
    if (isEcho || isNear(offset)) return

    const other = source === 'table' ? 'bar' : 'table'
    offset = position
    scrollLeft[other] = freshScrollPosition(position, scrollLeft[other])
    expectsEcho[other] = true
  }

  return { scrollLeft, follow }
}
