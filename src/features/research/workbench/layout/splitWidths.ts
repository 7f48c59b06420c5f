/*
 * Limits the left width so that the right half keeps its minimum beside the divider.
 */
import { clamp } from '@/utils/values'

export const SPLIT_MIN_WIDTH = 960
export const DIVIDER_WIDTH = 14
export const LEFT_MIN_WIDTH = 360
const RIGHT_MIN_WIDTH = 480

export function factorSplitRange(areaWidth: number) {
  // Below 854 px the left minimum wins: both ends are then 360, never a maximum under the minimum.
  const maximum = Math.max(LEFT_MIN_WIDTH, Math.floor(areaWidth - RIGHT_MIN_WIDTH - DIVIDER_WIDTH))
  return { minimum: LEFT_MIN_WIDTH, maximum }
}

export function clampFactorSplitWidth(leftWidth: number, areaWidth: number): number {
  const { minimum, maximum } = factorSplitRange(areaWidth)
  return clamp(Math.round(leftWidth), minimum, maximum)
}
