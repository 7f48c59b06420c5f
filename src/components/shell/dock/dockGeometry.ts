/** Where the floating button may stand, in px from the top of the layer it floats in. */
import { positiveLength, type ScreenEdges } from '@/platform/screen/window'
import { clamp } from '@/utils/values'

const BUTTON_SIZE = 46
const EDGE_GAP = 12
const LAYER_GAP = 8
const TOP_BAR_CLEARANCE = 56
const COMPOSER_CLEARANCE = 256
const ASSUMED_WINDOW_HEIGHT = 667
const COMPACT_WINDOW_HEIGHT = 640
const MAX_BOTTOM_INSET = 160

export interface DockSurroundings {
  /** 0 while unknown. */
  windowHeight: number
  /** Both 0 until the layer is measured. */
  layer: { top: number; height: number }
  edges: ScreenEdges
}

interface DockRange {
  minimum: number
  maximum: number
}

function knownHeight(windowHeight: number): number {
  return positiveLength(windowHeight) ?? ASSUMED_WINDOW_HEIGHT
}

function topInset(edges: ScreenEdges, windowHeight: number): number {
  const inset = positiveLength(edges.safeTop ?? edges.statusBarHeight) ?? 0
  return inset < windowHeight / 2 ? inset : 0
}

function bottomInset(edges: ScreenEdges): number {
  const inset = positiveLength(edges.safeBottom) ?? 0
  const limit = Math.min(MAX_BOTTOM_INSET, (positiveLength(edges.screenHeight) ?? Infinity) * 0.2)
  return inset <= limit ? Math.ceil(inset) : 0
}

export function dockRange({ windowHeight, layer, edges }: DockSurroundings): DockRange {
  const height = knownHeight(windowHeight)
  const available = layer.height > 0 ? clamp(height - layer.top, 0, layer.height) : height
  const floor = available - BUTTON_SIZE - bottomInset(edges)
  const lowest = Math.max(0, floor - EDGE_GAP)
  const belowTopBar = Math.max(TOP_BAR_CLEARANCE, topInset(edges, height) + EDGE_GAP) - layer.top
  const minimum = Math.min(lowest, Math.max(LAYER_GAP, belowTopBar))
  return { minimum, maximum: Math.max(minimum, floor - COMPOSER_CLEARANCE) }
}

/** The top while the user has not moved the button. A low window has no room for the place saved on a tall one. */
export function restingTop(surroundings: DockSurroundings, savedRatio: number | null): number {
  const { minimum, maximum } = dockRange(surroundings)
  const height = knownHeight(surroundings.windowHeight)
  const isCompact = height <= COMPACT_WINDOW_HEIGHT
  if (!isCompact && savedRatio !== null) return minimum + savedRatio * (maximum - minimum)

  const centre = height * (isCompact ? 0.5 : 0.45)
  return clamp(centre - BUTTON_SIZE / 2 - surroundings.layer.top, minimum, maximum)
}

/** A place as a share of the range, which still fits after the device was turned. */
export function ratioOf(top: number, { minimum, maximum }: DockRange): number {
  const ratio = clamp((top - minimum) / Math.max(1, maximum - minimum), 0, 1)
  return Math.round(ratio * 1000) / 1000
}
