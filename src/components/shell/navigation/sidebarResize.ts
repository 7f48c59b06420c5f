/** What a drag or a key on the sidebar's edge asks for. */
import { clamp } from '@/utils/values'
import { MIN_SIDEBAR_WIDTH } from '../widths'

/** Below the minimum, so that a drag to the narrowest sidebar does not fold it by accident. */
const COLLAPSE_WIDTH = 160
const KEY_STEP = 20

/** The rail, or an expanded sidebar of that many px. */
export type SidebarSize = 'collapsed' | number

export function sizeForDrag(width: number, maximum: number): SidebarSize {
  return width <= COLLAPSE_WIDTH ? 'collapsed' : clamp(width, MIN_SIDEBAR_WIDTH, maximum)
}

/** Null for a key that does not resize. */
export function sizeForKey(key: string, size: SidebarSize, maximum: number): SidebarSize | null {
  if (key === 'Home') return 'collapsed'
  if (key === 'End') return maximum
  if (key !== 'ArrowLeft' && key !== 'ArrowRight') return null
  if (size === 'collapsed') return MIN_SIDEBAR_WIDTH
  if (key === 'ArrowLeft' && size <= MIN_SIDEBAR_WIDTH) return 'collapsed'
  return clamp(size + (key === 'ArrowLeft' ? -KEY_STEP : KEY_STEP), MIN_SIDEBAR_WIDTH, maximum)
}
