/** Where the markers of the navigator stand, in px from the top of the rail. */
import { clamp } from '@/utils/values'

const INSET = 16
const MAX_STEP = 12
const Bar = { rest: 8, swell: 18, reach: 24 }
const CARD_MARGIN = 8
const ASSUMED_CARD_HEIGHT = 120

/** The distance between two markers, which is also the height of one. `railHeight` is 0 until measured. */
export function markerStep(count: number, railHeight: number): number {
  if (railHeight === 0 || count < 2) return MAX_STEP
  return Math.min(MAX_STEP, Math.max(0, railHeight - 2 * INSET) / (count - 1))
}

/** From the middle of the rail, around which the markers are centred. */
export function markerOffset(index: number, count: number, step: number): number {
  return step * (index - (count - 1) / 2)
}

/** Bars swell like a lens around the previewed one. */
export function barWidth(distanceFromPreviewed: number | undefined): number {
  if (distanceFromPreviewed === undefined) return Bar.rest
  return Bar.rest + Bar.swell * Math.exp(-((distanceFromPreviewed / Bar.reach) ** 2))
}

export function cardTop(offset: number, railHeight: number, cardHeight: number): number {
  const height = cardHeight || ASSUMED_CARD_HEIGHT
  const lowest = Math.max(CARD_MARGIN, railHeight - height - CARD_MARGIN)
  return clamp(railHeight / 2 + offset - height / 2, CARD_MARGIN, lowest)
}
