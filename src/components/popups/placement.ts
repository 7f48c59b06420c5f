import { clamp } from '@/utils/values'

/** The window in px. A missing inset counts as 0. */
export interface PopupViewport {
  width: number
  height: number
  safeTop?: number
  safeBottom?: number
  safeLeft?: number
  safeRight?: number
}

export interface AnchorRect {
  left: number
  top: number
  width: number
  height: number
}

export interface AnchoredPopupPlacement {
  position: 'fixed'
  left: string
  top: string
  width: string
  height: string
  side: 'top' | 'bottom'
}

const ANCHOR_GAP = 5
const EDGE_MARGIN = 8
const MIN_WIDTH = 160
const MIN_HEIGHT = 40
const MAX_HEIGHT = 320

/** Puts a popup below its anchor, or above it when it does not fit below and there is more room above. */
export function placeAnchoredPopup(
  anchor: AnchorRect,
  viewport: PopupViewport,
  wantedHeight: number,
): AnchoredPopupPlacement {
  const { safeTop = 0, safeBottom = 0, safeLeft = 0, safeRight = 0 } = viewport
  const minLeft = safeLeft + EDGE_MARGIN
  const maxRight = Math.max(minLeft + 1, viewport.width - safeRight - EDGE_MARGIN)
  const minTop = safeTop + EDGE_MARGIN
  const maxBottom = Math.max(minTop + 1, viewport.height - safeBottom - EDGE_MARGIN)

  const wanted = clamp(wantedHeight, MIN_HEIGHT, MAX_HEIGHT)
  const above = Math.max(0, anchor.top - ANCHOR_GAP - minTop)
  const below = Math.max(0, maxBottom - anchor.top - anchor.height - ANCHOR_GAP)
  const side = below >= wanted || below >= above ? 'bottom' : 'top'

  const width = Math.min(maxRight - minLeft, Math.max(MIN_WIDTH, anchor.width))
  const height = Math.min(wanted, Math.max(1, side === 'bottom' ? below : above))
  const left = Math.max(minLeft, Math.min(maxRight - width, anchor.left))
  const topAtAnchor = side === 'bottom' ? anchor.top + anchor.height + ANCHOR_GAP : anchor.top - height - ANCHOR_GAP
  const top = Math.max(minTop, Math.min(maxBottom - height, topAtAnchor))

  return { position: 'fixed', left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px`, side }
}

/** The part of a placement that goes into a `style` attribute. */
export function placementStyle({ side, ...style }: AnchoredPopupPlacement) {
  return style
}
