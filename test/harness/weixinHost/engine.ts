import { createRequire } from 'node:module'
import { JSDOM } from 'jsdom'

// WeChat's component engine and its template compiler ship without types: these are the parts we use.

export interface EngineNode {
  _vt?: { attrs: { name: string; value: unknown }[] }
  /** The element that the engine draws for this node. */
  $$: Element
  /** What its own template holds. */
  shadowRoot?: { querySelector(selector: string): EngineNode | null }
  /** The template that it stands in. */
  ownerShadowRoot?: object
  /** Its `data-` attributes. */
  dataset: object
  triggerLifeTime(name: string): void
  triggerPageLifeTime(name: string, args?: unknown[]): void
}

export type EngineElement = Element & { __wxElement: EngineNode }

export interface Rendered<Instance> {
  dom: HTMLElement
  instance: Instance
  _exparserNode: EngineNode
}

interface Components {
  register(definition: object): string
  behavior(definition: object): string
  create<Instance>(id: string): Rendered<Instance>
}

interface Exparser {
  Element: { pretendAttached(node: EngineNode): void; pretendDetached(node: EngineNode): void }
  Event: {
    create(type: string, detail: object, options: object): object
    dispatchEvent(node: EngineNode, event: object): void
  }
}

interface Compiler {
  wxmlToJs(root: string, options: { maxBuffer: number }): string
}

// The engine draws into a global document, which must be there before it loads.
const { window } = new JSDOM('<!doctype html><body></body>', { pretendToBeVisual: true })
const { document, HTMLElement, Node } = window
Object.assign(globalThis, { window, document, HTMLElement, Node })

const require = createRequire(import.meta.url)
// Loading the simulator registers the built-in components and a `wx` whose calls all succeed without effect.
require('miniprogram-simulate')

export const idleWx: object = Reflect.get(globalThis, 'wx')
export const components: Components = require('j-component')
export const exparser: Exparser = require('miniprogram-exparser')
export const compiler: Compiler = require('miniprogram-compiler')

/**
 * Sends an event as WeChat's view does, which says when it came up there, now unless given, and what `data` the element
 * had there: the app may have changed it since.
 */
export function dispatchEvent(
  element: Element,
  type: string,
  detail: object,
  touches: object[] = [],
  timeStamp?: number,
  data?: object,
) {
  const node = (element as EngineElement).__wxElement
  const { dataset } = node
  const event = exparser.Event.create(type, detail, {
    originalEvent: { preventDefault() {} },
    bubbles: /^(tap|touch|long|animation|transition)/.test(type),
    capturePhase: true,
    composed: true,
    extraFields: {
      touches: type === 'touchend' ? [] : touches,
      changedTouches: touches,
      ...(timeStamp !== undefined && { timeStamp }),
    },
  })
  if (data) node.dataset = data
  exparser.Event.dispatchEvent(node, event)
  node.dataset = dataset
}
