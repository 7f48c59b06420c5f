/** What the thread and its scroll view, which has a form of its own on the web, know of each other. */

/** "up" is towards earlier turns. */
export type ScrollDirection = 'up' | 'down'

export interface ScrollPosition {
  offset: number
  contentHeight: number
}

export type ScrollerEvents = {
  /** The user moves the thread, or tries to. */
  moved: [direction: ScrollDirection]
  scrolled: [position: ScrollPosition]
  nearEnd: []
}

export interface ScrollerHandle {
  /** The content may have changed its height: while following, show its end again. */
  followTail(): void
  scrollTo(offset: number): void
}

export const NEAR_END_PX = 80
const MIN_DRAG_PX = 4

/** Turns the places of a finger into directions. */
export function createDragReader(onMoved: (direction: ScrollDirection) => void) {
  let lastY: number | undefined
  return {
    start(y: number | undefined): void {
      lastY = y
    },
    move(y: number | undefined): void {
      if (y === undefined || lastY === undefined || Math.abs(y - lastY) <= MIN_DRAG_PX) return
      onMoved(y > lastY ? 'up' : 'down')
      lastY = y
    },
  }
}
