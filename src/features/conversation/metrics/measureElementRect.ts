/*
 * Measures an element by its id and passes the rectangle on only if its position is finite and its
 * size above zero.
 */
import type { ComponentPublicInstance } from 'vue'
import type { AnchorRect } from '@/components/popups/placement'
import { measureElement } from '@/platform/screen/window'

/** Nothing for an element that is not on the screen. */
export async function measureElementRect(
  id: string,
  owner?: ComponentPublicInstance | null,
): Promise<AnchorRect | undefined> {
  // The defaults make a missing measurement, or a missing field, fail the check below.
  const { left = NaN, top = NaN, width = 0, height = 0 } = (await measureElement(id, owner)) ?? {}
  const isUsable = Number.isFinite(left) && Number.isFinite(top) && width > 0 && height > 0
  return isUsable ? { left, top, width, height } : undefined
}
