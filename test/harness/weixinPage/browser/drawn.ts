/*
 * Remembers what has been drawn, so that it can be found by the key of its node or from its DOM
 * element. Both maps are filled together by `remember`, and `findById` reads node data through
 * them.
 */
import type { TreeNode } from '../types'
import type { BuiltIn } from './builtIn'

export interface Drawn {
  element: HTMLElement
  node: TreeNode
  builtIn: BuiltIn
}

const byKey = new Map<number, Drawn>()
const byElement = new WeakMap<EventTarget, Drawn>()

/**
 * A missing key is looked up as 0.
 */
export const drawnAt = (key: number | undefined) => byKey.get(key ?? 0)
export const drawnFrom = (element: EventTarget) => byElement.get(element)

export function remember(drawn: Drawn) {
  byKey.set(drawn.node.key, drawn)
  byElement.set(drawn.element, drawn)
  return drawn
}

/** An id counts only within the template that holds the element that names it. */
export function findById(host: Element, id: string) {
  const owner = drawnFrom(host)?.node.owner
  // Takes the first match in document order, and never the host itself.
  return [...host.querySelectorAll('*')].find(element => {
    const node = drawnFrom(element)?.node
    return node?.given.id === id && node.owner === owner
  })
}
