import { shallowRef } from 'vue'

export type Point = [x: number, y: number]

/** The members of an option's tooltip that the overlay takes over. */
export interface TooltipLook {
  backgroundColor?: string
  borderColor?: string
  borderWidth?: number
  textStyle?: { color?: string; fontSize?: number }
}

export interface TooltipContent {
  html: string
  look: TooltipLook
}

/** The room for the tooltip, in px inside the host. A narrower tooltip keeps to one `side` of it. */
export interface TooltipPlace {
  left: number
  top: number
  width: number
  side: 'left' | 'right'
}

export type TooltipOverlay = ReturnType<typeof createTooltipOverlay>

const LINE_HEIGHT = 20
const PADDING = 16
const EDGE_GAP = 8
const POINTER_GAP = 12

/** After the pointer where there is room, else before it, and never outside the view. */
function placeAlong(pointer: number, length: number, viewLength: number): number {
  const fitsAfter = pointer + POINTER_GAP + length + EDGE_GAP < viewLength
  const wanted = fitsAfter ? pointer + POINTER_GAP : pointer - length - POINTER_GAP
  return Math.max(EDGE_GAP, Math.min(wanted, viewLength - length - EDGE_GAP))
}

export function placeTooltip([x, y]: Point, [viewWidth, viewHeight]: Point, contentHeight: number): TooltipPlace {
  const width = Math.min(340, Math.max(100, viewWidth - 2 * EDGE_GAP))
  const left = placeAlong(x, width, viewWidth)
  const top = placeAlong(y, Math.min(contentHeight, viewHeight - 2 * EDGE_GAP), viewHeight)

  // Beside the pointer the tooltip keeps close to it. On a phone its room spans the chart, so it keeps away.
  const isBesidePointer = x < left || x > left + width
  const isPointerOnLeft = x < left + width / 2
  return { left, top, width, side: isBesidePointer === isPointerOnLeft ? 'left' : 'right' }
}

export function createTooltipOverlay() {
  const content = shallowRef<TooltipContent | null>(null)
  const place = shallowRef<TooltipPlace>({ left: EDGE_GAP, top: EDGE_GAP, width: 260, side: 'left' })
  let contentHeight = 0

  return {
    content,
    place,
    show(richText: string, html: string, look: TooltipLook) {
      contentHeight = richText.split('\n').length * LINE_HEIGHT + PADDING
      content.value = richText ? { html, look } : null
    },
    moveTo(pointer: Point, viewSize: Point) {
      place.value = placeTooltip(pointer, viewSize, contentHeight)
    },
    hide() {
      content.value = null
    },
  }
}
