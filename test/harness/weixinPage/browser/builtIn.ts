import type { Given } from '../types'

export type Changed = (name: string) => boolean

/** The inside of one of WeChat's own elements. */
export interface BuiltIn {
  update?(given: Given, changed: Changed): void
  /** Where its children go, if not into the element itself. */
  content?: HTMLElement
  /** It draws its own content and has no children. */
  isLeaf?: boolean
  scroller?: HTMLElement
  canvas?: HTMLCanvasElement
}

export type CreateBuiltIn = (host: HTMLElement, tell: Tell) => BuiltIn
/** Sends an event of the element to the app. */
export type Tell = (type: string, detail?: object) => void

const steps: (() => void)[] = []

/** For what needs the finished layout, such as scrolling to an element. */
export const afterDrawing = (step: () => void) => void steps.push(step)

export function finishDrawing() {
  for (const step of steps.splice(0)) step()
}

export function appendNew<Name extends keyof HTMLElementTagNameMap>(parent: Element, name: Name, className = '') {
  const element = document.createElement(name)
  if (className) element.className = className
  return parent.appendChild(element)
}
