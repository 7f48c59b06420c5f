import { clamp } from '@/utils/values'

const ONE_LINE = 44
const PHONE_FLOOR = 72
const CEILING = 180
/** What the field leaves to the rest of the chat, and to the strip of chips. */
const KEPT_FREE = 140
const CHIP_STRIP = 36

/** Between which heights the composer's field grows, in px. */
export function fieldHeights(availableHeight: number, isWide: boolean, hasReferences: boolean) {
  const max = clamp(availableHeight - KEPT_FREE - (hasReferences ? CHIP_STRIP : 0), ONE_LINE, CEILING)
  return { min: Math.min(isWide ? ONE_LINE : PHONE_FLOOR, max), max }
}
