import { getCurrentInstance } from 'vue'
import { touchPoint, type GestureEvent } from '@/components/gestures/gestures'
import type { MenuPoint } from '@/components/menu/hostedMenu'
import { measureElement } from '@/platform/screen/window'
import { uniqueId } from '@/utils/uniqueId'

/** Where a menu opens: at the tap, and for a key, which has no place, under the element that is given `anchorId`. */
export function useMenuPoint() {
  const anchorId = uniqueId('file-menu-anchor')
  const owner = getCurrentInstance()?.proxy

  async function pointOf(event?: GestureEvent): Promise<MenuPoint | undefined> {
    const tapped = event && touchPoint(event)
    if (tapped && (tapped.x > 0 || tapped.y > 0)) return tapped
    const rect = await measureElement(anchorId, owner)
    return rect?.bottom ? { x: rect.left ?? 0, y: rect.bottom } : undefined
  }

  return { anchorId, pointOf }
}
