import type { EngineElement, EngineNode } from '../weixinHost/engine'
import type { Given, Tree, TreeNode } from './types'

/** What the component engine calls a component's instance, and the framework its own. */
type Owner = { _exparserNode?: EngineNode; $scope?: Owner } | undefined

const ACTS_ON_EVERY_CHANGE = /^wx-(input|textarea|scroll-view)$/

/** The page on top as the engine has it, in a form that can be sent to a browser. */
export function createTree() {
  const keys = new WeakMap<object, number>()
  const elements = new Map<number, EngineElement>()
  const changes = new Map<EngineElement, Record<string, { value: unknown; count: number }>>()
  let lastKey = 0
  let page: EngineElement | undefined

  function keyOf(item: object) {
    const key = keys.get(item) ?? ++lastKey
    keys.set(item, key)
    return key
  }

  function countChanges(element: EngineElement) {
    const counts = changes.get(element) ?? {}
    changes.set(element, counts)
    for (const [name, value] of Object.entries(givenTo(element))) {
      const known = counts[name]
      if (!known || !Object.is(known.value, value)) counts[name] = { value, count: (known?.count ?? 0) + 1 }
    }
    return Object.fromEntries(Object.entries(counts).map(([name, { count }]) => [name, count]))
  }

  function describe(element: EngineElement): TreeNode {
    const key = keyOf(element)
    elements.set(key, element)
    return {
      key,
      tag: element.localName,
      owner: keyOf(element.__wxElement.ownerShadowRoot ?? element),
      given: { ...givenTo(element), class: element.className },
      changes: ACTS_ON_EVERY_CHANGE.test(element.localName) ? countChanges(element) : undefined,
      children: childrenOf(element),
    }
  }

  function childrenOf(element: EngineElement): Tree {
    return [...element.childNodes].flatMap((node): Tree => {
      if (node.nodeType === node.TEXT_NODE) return [node.textContent ?? '']
      return node.nodeType === node.ELEMENT_NODE ? [describe(node as EngineElement)] : []
    })
  }

  return {
    /** WeChat applies every update, while the page is drawn only now and then: a value that went and came back counts. */
    noteUpdate(top: HTMLElement | undefined) {
      page = top as EngineElement | undefined
      for (const element of changes.keys()) countChanges(element)
    },
    read: () => (page ? childrenOf(page) : []),
    elementOf: (key: number) => elements.get(key),

    /** As in WeChat, a selector reaches only the template of its owner, and a virtual host has no box. */
    find(selector: string, owner: unknown) {
      const component = owner as Owner
      const host = (component?.$scope ?? component)?._exparserNode ?? page?.__wxElement
      const element = host?.shadowRoot?.querySelector(selector)?.$$
      return element && keyOf(element)
    },
  }
}

function givenTo(element: EngineElement): Given {
  const dashed = (name: string) => name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
  return Object.fromEntries(
    (element.__wxElement._vt?.attrs ?? []).map(({ name, value }) => [dashed(name), value ?? null]),
  )
}
