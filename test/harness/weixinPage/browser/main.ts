// Runs in Chromium: draws the mini-program's page, and reports touches, typing and scrolling to the app.
import { MENU_BUTTON, withEdges } from '../../weixinHost/phone'
import type { View } from '../types'
import { appendNew, finishDrawing } from './builtIn'
import { drawnAt, drawnFrom } from './drawn'
import { paint } from './pictures'
import { placeChildren } from './tree'

const CONTROLS = '[role=button], [role=tab], [role=option], [role=menuitem], wx-input'
/** A control that fills the screen, such as the scrim of a dialog, may lie under the menu button. */
const LARGE_PX = 400

const EVENT_NAMES = {
  pointerdown: 'touchstart',
  pointerup: 'touchend',
  click: 'tap',
  contextmenu: 'longpress',
}

/**
 * Stands beside the body, not in it, because the page is drawn into the body.
 */
const menuButton = appendNew(document.documentElement, 'div')
menuButton.id = 'menu-button'
for (const [name, size] of Object.entries(MENU_BUTTON)) menuButton.style.setProperty(name, `${size}px`)

const observers = new Map<number, IntersectionObserver>()

const view: View = {
  draw(tree, paintings) {
    // Without a tree the page stays as it is, and just the waiting steps and the paintings are
    // carried out.
    if (tree) placeChildren(document.body, tree)
    finishDrawing()
    // Comes after the tree, so that a canvas drawn in the same call can already be painted on. The
    // key is split off, and the rest of the entry is the step.
    for (const [key, ...step] of paintings) {
      const canvas = drawnAt(key)?.builtIn.canvas
      if (canvas) paint(canvas, step)
    }
  },

  measure(key) {
    const drawn = drawnAt(key)
    // The key may still lead to an element that has left the page, which has no place to report.
    if (!drawn?.element.isConnected) return null
    // Scroll values come from the inner scroller where there is one, but the box is that of the
    // element itself.
    const { scrollTop, scrollLeft, scrollHeight, scrollWidth } = drawn.builtIn.scroller ?? drawn.element
    // `toJSON` gives a plain object. The fields of a DOMRect are inherited getters, which the
    // spread below would miss.
    const box = drawn.element.getBoundingClientRect().toJSON()
    return { ...box, id: drawn.element.id, scrollTop, scrollLeft, scrollHeight, scrollWidth }
  },

  observe(id, { key, frame, margins, thresholds }) {
    // Sides that are not given count as 0: `{ bottom: 50 }` becomes `0px 0px 50px 0px`.
    const { top = 0, right = 0, bottom = 0, left = 0 } = margins
    const observer = new IntersectionObserver(
      entries => {
        for (const { intersectionRatio, boundingClientRect } of entries) {
          window.reportIntersection(id, { intersectionRatio, boundingClientRect: boundingClientRect.toJSON() })
        }
      },
      {
        root: drawnAt(frame)?.element,
        rootMargin: `${top}px ${right}px ${bottom}px ${left}px`,
        threshold: thresholds,
      },
    )
    // Kept even if the element is not found, so `unobserve` works the same either way.
    observers.set(id, observer)
    const element = drawnAt(key)?.element
    if (element) observer.observe(element)
  },

  unobserve(id) {
    observers.get(id)?.disconnect()
    observers.delete(id)
  },

  pictureOf: key => drawnAt(key)?.builtIn.canvas?.toDataURL(),

  coveredByMenuButton() {
    const { left, top, right, bottom } = withEdges(MENU_BUTTON)
    const covered = new Set<string>()
    // Probes a grid: x runs from 296 to 376 in 11 steps, y is 53 and 81, just inside the button's
    // upper and lower edge.
    for (let x = left; x <= right; x += 8) {
      for (const y of [top + 2, bottom - 2]) {
        const control = document.elementFromPoint(x, y)?.closest(CONTROLS)
        // One control is hit by several points, but the set keeps its label once.
        if (control && control.clientHeight < LARGE_PX) covered.add(control.ariaLabel ?? control.textContent ?? '')
      }
    }
    return [...covered]
  },
}
window.view = view

for (const [domType, type] of Object.entries(EVENT_NAMES) as [keyof typeof EVENT_NAMES, string][]) {
  addEventListener(domType, event => {
    // The path starts at the innermost element, so the nearest one that belongs to the app's tree
    // is reported, even if the touch hit a native control inside it.
    const drawn = event.composedPath().map(drawnFrom).find(Boolean)
    if (!drawn) return
    // Keeps the browser's own menu from opening on a long press.
    if (domType === 'contextmenu') event.preventDefault()
    const { clientX, clientY, timeStamp } = event
    const box = drawn.element.getBoundingClientRect()
    // On a canvas a touch also carries its place within the canvas: at `clientX` 120 with the left
    // edge at 20, `x` is 100.
    const inCanvas = drawn.builtIn.canvas ? { x: clientX - box.left, y: clientY - box.top } : {}
    const touch = { identifier: 0, clientX, clientY, pageX: clientX, pageY: clientY, ...inCanvas }
    window.sendEvent(drawn.node.key, type, { x: clientX, y: clientY }, [touch], timeStamp)
  })
}

for (const type of ['animationend', 'transitionend']) {
  // Looks at the target alone, not at its ancestors, so animations of inner parts that are not in
  // the tree go unreported.
  addEventListener(type, ({ target }) => {
    const drawn = target && drawnFrom(target)
    if (drawn) window.sendEvent(drawn.node.key, type, {}, [])
  })
}
