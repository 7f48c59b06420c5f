/*
 * Gives a scroll view its own scrolling box and reports its movements to the app. Children are
 * drawn into `content`, and the listener compares each position with the last one to tell the
 * direction. Updates set the thresholds at once, but put off scrolling until after the drawing.
 */
import { afterDrawing, appendNew, type BuiltIn, type Tell } from './builtIn'
import { findById } from './drawn'

const DEFAULT_THRESHOLD_PX = 50

export function createScrollView(host: HTMLElement, tell: Tell): BuiltIn {
  const scroller = appendNew(appendNew(host, 'div', 'wx-scroll-view'), 'div', 'wx-scroll-view')
  const content = appendNew(scroller, 'div', 'wx-scroll-view-content')
  const thresholds = { lower: DEFAULT_THRESHOLD_PX, upper: DEFAULT_THRESHOLD_PX }
  let last = { top: 0, left: 0 }

  scroller.addEventListener('scroll', () => {
    const { scrollTop, scrollLeft, scrollHeight, scrollWidth, clientHeight } = scroller
    // Old minus new: scrolling down from 100 to 160 gives a `deltaY` of -60.
    const [deltaX, deltaY] = [last.left - scrollLeft, last.top - scrollTop]
    last = { top: scrollTop, left: scrollLeft }
    tell('scroll', { scrollTop, scrollLeft, scrollHeight, scrollWidth, deltaX, deltaY })
    // With a height of 1000, 400 of it visible and 560 scrolled, 40 remain below. That is within
    // the default of 50, so moving down tells `scrolltolower`.
    const below = scrollHeight - clientHeight - scrollTop
    if (deltaY < 0 && below <= thresholds.lower) tell('scrolltolower', { direction: 'bottom' })
    if (deltaY > 0 && scrollTop <= thresholds.upper) tell('scrolltoupper', { direction: 'top' })
  })

  function scrollTo(id: string, isSideways: boolean) {
    const target = findById(host, id)
    if (!target) return window.notePlatformFault(`scroll-into-view finds no #${id} in its own template`)
    // Both boxes are measured from the window, so their difference is the distance still to
    // scroll, wherever the scroller stands.
    const [to, from] = [target.getBoundingClientRect(), scroller.getBoundingClientRect()]
    scroller.scrollBy(isSideways ? to.left - from.left : 0, isSideways ? 0 : to.top - from.top)
  }

  return {
    content,
    scroller,
    update(given, changed) {
      const isSideways = Boolean(given['scroll-x'])
      scroller.style.overflow = `${isSideways ? 'auto' : 'hidden'} ${given['scroll-y'] ? 'auto' : 'hidden'}`
      thresholds.lower = Number(given['lower-threshold'] ?? DEFAULT_THRESHOLD_PX)
      thresholds.upper = Number(given['upper-threshold'] ?? DEFAULT_THRESHOLD_PX)
      // A missing or unreadable number scrolls to 0.
      if (changed('scroll-top')) afterDrawing(() => (scroller.scrollTop = Number(given['scroll-top']) || 0))
      if (changed('scroll-left')) afterDrawing(() => (scroller.scrollLeft = Number(given['scroll-left']) || 0))
      const id = given['scroll-into-view']
      if (changed('scroll-into-view') && id) afterDrawing(() => scrollTo(String(id), isSideways))
    },
  }
}
