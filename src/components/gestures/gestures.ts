/** Reads the touch and context-menu events of the three platforms, which agree on little. */
import type { MenuPoint } from '@/components/menu/hostedMenu'

interface Coordinates {
  clientX?: number
  clientY?: number
  pageX?: number
  pageY?: number
  x?: number
  y?: number
}

export interface GestureEvent {
  clientX?: number
  clientY?: number
  touches?: ArrayLike<Coordinates>
  changedTouches?: ArrayLike<Coordinates>
  /** A browser's own events hold a number here. */
  detail?: number | { x?: number; y?: number; pointerType?: string; source?: string }
  pointerType?: string
  sourceCapabilities?: { firesTouchEvents?: boolean } | null
}

const FALLBACK_MENU_POINT = { x: 16, y: 64 }

function detailOf({ detail }: GestureEvent) {
  return typeof detail === 'object' ? detail : undefined
}

/** Where the one finger is; nothing when several touch or the event does not say. */
export function touchPoint(event: GestureEvent): MenuPoint | null {
  if ((event.touches?.length ?? 0) > 1) return null
  const source: Coordinates | undefined = event.touches?.[0] ?? event.changedTouches?.[0] ?? detailOf(event)
  const x = source?.clientX ?? source?.pageX ?? source?.x ?? NaN
  const y = source?.clientY ?? source?.pageY ?? source?.y ?? NaN
  return Number.isFinite(x) && Number.isFinite(y) ? { x, y } : null
}

export function contextMenuPoint(event: GestureEvent): MenuPoint {
  const touch = event.changedTouches?.[0]
  return {
    x: event.clientX ?? touch?.clientX ?? detailOf(event)?.x ?? FALLBACK_MENU_POINT.x,
    y: event.clientY ?? touch?.clientY ?? detailOf(event)?.y ?? FALLBACK_MENU_POINT.y,
  }
}

export function comesFromTouch(event: GestureEvent): boolean {
  const detail = detailOf(event)
  const namesTouch = [event.pointerType, detail?.pointerType, detail?.source].includes('touch')
  return namesTouch || event.sourceCapabilities?.firesTouchEvents === true
}
