/*
 * Works out where a popover goes in the window and how tall it may grow. The window's size and
 * safe insets give the limits, the width and height are capped to them, a position is proposed
 * beside the anchor or in the centre, and the last step pulls it back inside the limits.
 */
import type { PopupViewport } from '@/components/popups/placement'
import { clamp } from '@/utils/values'
import type { MetricAnchor } from '../metricInfo'

const MARGIN = 12
const STATUS_BAR_GAP = 8
const ANCHOR_GAP = 6
const MAX_WIDTH = 330
const MAX_HEIGHT = 520

/** To the right of the anchor, else to its left, and level with it as far as the window allows. */
export function placeMetricPopover(box: PopupViewport, wantedHeight: number, anchor?: MetricAnchor) {
  const rightEdge = Math.max(MARGIN, box.width - MARGIN)
  const topLimit = Math.max(MARGIN, (box.safeTop ?? 0) + STATUS_BAR_GAP)
  const bottomLimit = Math.max(topLimit, box.height - (box.safeBottom ?? 0) - MARGIN)
  const width = clamp(rightEdge - MARGIN, 1, MAX_WIDTH)
  const maxHeight = Math.min(MAX_HEIGHT, bottomLimit - topLimit)
  const height = Math.min(maxHeight, wantedHeight)

  let x = (box.width - width) / 2
  let y = (box.height - height) / 2
  if (anchor) {
    x = anchor.left + anchor.width + ANCHOR_GAP
    // Flips to the left side once the right edge would be crossed; the final clamp still applies
    // if the left side is too narrow as well.
    if (x + width > rightEdge) x = anchor.left - width - ANCHOR_GAP
    y = anchor.top + (anchor.height - height) / 2
  }
  // The outer Math.max wins when the box cannot fit, so the left and top edges stay at their
  // margins and the overflow goes right or down.
  return {
    left: Math.max(MARGIN, Math.min(rightEdge - width, x)),
    top: Math.max(topLimit, Math.min(bottomLimit - height, y)),
    width,
    maxHeight,
  }
}
