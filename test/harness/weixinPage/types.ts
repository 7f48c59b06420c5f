import type { CanvasStep } from '../weixinHost/canvas'

export type Given = Record<string, unknown>

/** An element as the component engine has it: virtual hosts are left out, and slots are filled. */
export interface TreeNode {
  key: number
  tag: string
  /** The template that it stands in. Ids and selectors reach no further. */
  owner: number
  given: Given
  /** How often each value has changed, for elements that act on every change. */
  changes?: Record<string, number>
  children: Tree
}

export type Tree = (TreeNode | string)[]
export type Painting = [canvas: number, ...CanvasStep]

export interface ObservedElement {
  key?: number
  frame?: number
  margins: { left?: number; right?: number; top?: number; bottom?: number }
  thresholds: number[]
}

/** What the harness does in the browser's page. */
export interface View {
  /** Without a tree the elements stay as they are. */
  draw(tree: Tree | null, paintings: Painting[]): void
  measure(key: number): object | null
  observe(id: number, element: ObservedElement): void
  unobserve(id: number): void
  /** What a canvas shows, as a data address. */
  pictureOf(key: number): string | undefined
  /** The controls that WeChat's menu button covers. */
  coveredByMenuButton(): string[]
}

/** What the page tells the harness. */
export interface ViewHost {
  sendEvent(key: number, type: string, detail: object, touches: object[], timeStamp?: number, data?: object): void
  reportIntersection(id: number, result: object): void
  /** Something that WeChat would refuse, drop or not find. */
  notePlatformFault(fault: string): void
}

declare global {
  interface Window extends ViewHost {
    view: View
  }
}
