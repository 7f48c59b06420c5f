import type { WindowGeometry } from '@/platform/screen/window'
import { clamp } from '@/utils/values'
import type { HostedMenuRequest } from './hostedMenu'

const EDGE_MARGIN = 8
const SEPARATOR_SPACE = 8
/** Padding and border, above and below. */
const PANEL_FRAME = 10
/** How far below the safe edge a menu without a point stands. */
const DEFAULT_DROP = 36
const ASSUMED_WINDOW = { width: 390, height: 844 }
const SESSION_MENU = { width: 140, rowHeight: 32 }
const WORKSPACE_MENU = { width: 220, rowHeight: 36 }

interface MenuBox {
  left: number
  top: number
  width: number
  height: number
}

/** The panel's box: at the wanted point as far as the safe area allows. A side of 0 means "not known yet". */
export function placeMenu({ items, point, presentation }: HostedMenuRequest, frame: WindowGeometry): MenuBox {
  const safeLeft = frame.safeLeft + EDGE_MARGIN
  const safeTop = frame.safeTop + EDGE_MARGIN
  const safeRight = (frame.width || ASSUMED_WINDOW.width) - frame.safeRight - EDGE_MARGIN
  const safeBottom = (frame.height || ASSUMED_WINDOW.height) - frame.safeBottom - EDGE_MARGIN

  const form = presentation === 'session' ? SESSION_MENU : WORKSPACE_MENU
  const separators = items.filter(item => item.separator).length
  const fullHeight = items.length * form.rowHeight + separators * SEPARATOR_SPACE + PANEL_FRAME
  const width = clamp(safeRight - safeLeft, 1, form.width)
  const height = clamp(safeBottom - safeTop, 1, fullHeight)

  return {
    left: Math.max(safeLeft, Math.min(safeRight - width, point?.x ?? safeLeft)),
    top: Math.max(safeTop, Math.min(safeBottom - height, point?.y ?? safeTop + DEFAULT_DROP)),
    width,
    height,
  }
}
