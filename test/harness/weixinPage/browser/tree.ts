/*
 * Brings the elements of the page in line with a tree, reusing those whose key is known.
 * `placeChildren` and `drawNode` call each other down the tree until they meet a leaf or an
 * element without children. What has changed is judged against the node kept from the drawing
 * before.
 */
import type { Given, Tree, TreeNode } from '../types'
import type { Changed, CreateBuiltIn } from './builtIn'
import { drawnAt, remember, type Drawn } from './drawn'
import { createInput, createSlider, createTextArea } from './fields'
import { createCanvasElement, createImage } from './pictures'
import { createRichText } from './richText'
import { createScrollView } from './scrollView'

/**
 * A tag without an entry becomes a plain element that holds its children itself.
 */
const BUILT_INS: Record<string, CreateBuiltIn | undefined> = {
  'wx-canvas': createCanvasElement,
  'wx-image': createImage,
  'wx-input': createInput,
  'wx-page-meta': () => ({ update: given => (document.body.style.cssText = String(given['page-style'] ?? '')) }),
  'wx-rich-text': createRichText,
  'wx-scroll-view': createScrollView,
  'wx-slider': createSlider,
  'wx-textarea': createTextArea,
}

export function placeChildren(parent: Element, tree: (TreeNode | Node | string)[]) {
  // Elements are found by key, but texts by position: an equal text at the same index stays.
  const wanted = tree.map((child, index) => {
    if (child instanceof Node) return child
    if (typeof child !== 'string') return drawNode(child)
    const old = parent.childNodes[index]
    return old instanceof Text && old.data === child ? old : new Text(child)
  })
  const kept = new Set<Node>(wanted)
  // Removal comes before placing. When [a, b, c] becomes [b, c], b and c then already stand at
  // their index and needn't move.
  for (const old of [...parent.childNodes]) if (!kept.has(old)) old.remove()
  wanted.forEach((node, index) => {
    // Moving an element would lose its place in a scroller and the focus of its field.
    if (parent.childNodes[index] !== node) parent.insertBefore(node, parent.childNodes[index] ?? null)
  })
}

function drawNode(node: TreeNode): HTMLElement {
  const known = drawnAt(node.key)
  const drawn = known ?? create(node)
  // Must be read before `drawn.node` is replaced, or nothing would ever seem changed.
  const before = known?.node
  drawn.node = node
  // A value that went from 1 to 2 and back between two drawings looks equal, but its count has
  // risen by two.
  const changed: Changed = name =>
    before?.given[name] !== node.given[name] || before?.changes?.[name] !== node.changes?.[name]

  const { element, builtIn } = drawn
  setAttributes(element, node.given, changed)
  builtIn.update?.(node.given, changed)
  if (!builtIn.isLeaf) {
    placeChildren(builtIn.content ?? element, node.tag === 'wx-text' ? textChildren(node.children) : node.children)
  }
  return element
}

function create(node: TreeNode): Drawn {
  const element = document.createElement(node.tag)
  // The data attributes are copied when the event happens, not when the element is created.
  const tell = (type: string, detail = {}) =>
    window.sendEvent(node.key, type, detail, [], undefined, { ...element.dataset })
  return remember({ element, node, builtIn: BUILT_INS[node.tag]?.(element, tell) ?? {} })
}

function setAttributes(element: HTMLElement, given: Given, changed: Changed) {
  for (const [name, value] of Object.entries(given)) {
    if (!changed(name)) continue
    if (name === 'hidden' || name === 'user-select') element.toggleAttribute(name, Boolean(value))
    else if (!/^(class|style|role|id$|slot$|data-|aria-)/.test(name)) continue
    else if (value === null || value === '') element.removeAttribute(name)
    else element.setAttribute(name === 'aria-role' ? 'role' : name, name === 'style' ? toPixels(value) : String(value))
  }
}

/**
 * In a window 375px wide, 25rpx is 12.5px and becomes 12px. The minus sign is outside the match,
 * so -25rpx becomes -12px.
 */
const toPixels = (style: unknown) =>
  String(style).replace(/([\d.]+)rpx/g, (_, size) => `${Math.floor((size * innerWidth) / 750)}px`)

/** A text shows its line feeds, and holds nothing but other texts. */
function textChildren(children: Tree) {
  return children.flatMap((child): (TreeNode | Node | string)[] => {
    if (typeof child === 'string') {
      // `a\nb` becomes a text, a `br` and a text. The `br` is new at each drawing and replaces the
      // old one.
      return child.split('\n').flatMap((line, index) => (index > 0 ? [document.createElement('br'), line] : [line]))
    }
    if (child.tag === 'wx-text') return [child]
    window.notePlatformFault(`<text> drops a <${child.tag}> (${child.given.class})`)
    return []
  })
}
