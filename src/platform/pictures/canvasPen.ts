/** Drawing by hand on a <canvas> of the mini-program or the native app. On the web, use the element's own context. */
import type { ComponentPublicInstance } from 'vue'
import { attempt } from '@/utils/attempt'
import { isWeixinPlatform } from '../probes'

/** What the 2D contexts of all three platforms have in common. */
export interface CanvasPen {
  fillStyle: unknown
  strokeStyle: unknown
  lineWidth: number
  globalAlpha: number
  font: string
  clearRect(x: number, y: number, width: number, height: number): void
  fillRect(x: number, y: number, width: number, height: number): void
  beginPath(): void
  moveTo(x: number, y: number): void
  lineTo(x: number, y: number): void
  closePath(): void
  stroke(): void
  fill(): void
  fillText(text: string, x: number, y: number): void
}

interface CanvasTarget {
  /** The element's `id`; natively also its `canvas-id`. In the mini-program it must be of type "2d". */
  id: string
  /** The component whose template holds the element. */
  owner?: ComponentPublicInstance | null
  /** In logical pixels. */
  width: number
  height: number
}

interface CanvasNode {
  width: number
  height: number
  getContext(kind: '2d'): CanvasPen & { scale(x: number, y: number): void }
}

/** WeChat documents no more pixels to a side of a canvas. */
const MAX_WEIXIN_SIDE = 1365

/** How many pixels a canvas of the mini-program can have for each logical one. */
export function weixinPixelRatio({ width, height }: { width: number; height: number }): number {
  return Math.min(uni.getWindowInfo().pixelRatio, MAX_WEIXIN_SIDE / Math.max(width, height))
}

function paintWeixinCanvas({ id, owner, width, height }: CanvasTarget, draw: (pen: CanvasPen) => void) {
  function paintNode(found: unknown) {
    const node = (found as { node?: CanvasNode } | null)?.node
    if (!node) return
    const pixelRatio = weixinPixelRatio({ width, height })
    node.width = Math.round(width * pixelRatio)
    node.height = Math.round(height * pixelRatio)
    const context = node.getContext('2d')
    context.scale(pixelRatio, pixelRatio)
    draw(context)
  }
  uni.createSelectorQuery().in(owner).select(`#${id}`).fields({ node: true }, paintNode).exec()
}

function paintNativeCanvas({ id, owner }: CanvasTarget, draw: (pen: CanvasPen) => void) {
  const context = uni.createCanvasContext(id, owner)
  draw(context)
  context.draw(false)
}

/** Replaces the picture. Where there is no such canvas, nothing happens. */
export function paintCanvas(target: CanvasTarget, draw: (pen: CanvasPen) => void): void {
  attempt(() => (isWeixinPlatform() ? paintWeixinCanvas : paintNativeCanvas)(target, draw))
}
