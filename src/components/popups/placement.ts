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

interface AnchoredPopupPlacement {
  position: 'fixed'
  left: string
  top: string
  width: string
  height: string
  side: 'top' | 'bottom'
}

/** In px. */
interface AnchoredPanelPlacement extends AnchorRect {
  /** All the room on the chosen side. */
  maxHeight: number
  side: 'top' | 'bottom'
}

const ANCHOR_GAP = 5
const EDGE_MARGIN = 8
const MIN_WIDTH = 160
const MIN_HEIGHT = 40
const MAX_HEIGHT = 320
const PANEL_WIDTH = 340

function usableArea({ width, height, safeTop = 0, safeBottom = 0, safeLeft = 0, safeRight = 0 }: PopupViewport) {
  const minLeft = safeLeft + EDGE_MARGIN
  const minTop = safeTop + EDGE_MARGIN
  return {
    minLeft,
    minTop,
    maxRight: Math.max(minLeft + 1, width - safeRight - EDGE_MARGIN),
    maxBottom: Math.max(minTop + 1, height - safeBottom - EDGE_MARGIN),
  }
}

/** Puts a panel below its anchor, or above it when it does not fit below and there is more room above. */
export function placeAnchoredPanel(
  anchor: AnchorRect,
  viewport: PopupViewport,
  wantedHeight: number,
  alignment: 'start' | 'end',
  preferredWidth = PANEL_WIDTH,
): AnchoredPanelPlacement {
  const { minLeft, minTop, maxRight, maxBottom } = usableArea(viewport)
  const above = Math.max(0, anchor.top - ANCHOR_GAP - minTop)
  const below = Math.max(0, maxBottom - anchor.top - anchor.height - ANCHOR_GAP)
  const side = below >= wantedHeight || below >= above ? 'bottom' : 'top'

  const width = Math.min(maxRight - minLeft, preferredWidth)
  const maxHeight = clamp(side === 'bottom' ? below : above, 1, maxBottom - minTop)
  const height = Math.min(wantedHeight, maxHeight)
  const leftAtAnchor = alignment === 'start' ? anchor.left : anchor.left + anchor.width - width
  const topAtAnchor = side === 'bottom' ? anchor.top + anchor.height + ANCHOR_GAP : anchor.top - height - ANCHOR_GAP
  const left = Math.max(minLeft, Math.min(maxRight - width, leftAtAnchor))
  const top = Math.max(minTop, Math.min(maxBottom - height, topAtAnchor))

  return { left, top, width, height, maxHeight, side }
}

/** A list that drops from its trigger: at least as wide as that, and of limited height. */
export function placeAnchoredPopup(
  anchor: AnchorRect,
  viewport: PopupViewport,
  wantedHeight: number,
): AnchoredPopupPlacement {
  const { left, top, width, height, side } = placeAnchoredPanel(
    anchor,
    viewport,
    clamp(wantedHeight, MIN_HEIGHT, MAX_HEIGHT),
    'start',
    Math.max(MIN_WIDTH, anchor.width),
  )
  return { position: 'fixed', left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px`, side }
}

/** The part of a placement that goes into a `style` attribute. */
export function placementStyle({ side, ...style }: AnchoredPopupPlacement) {
  return style
}
