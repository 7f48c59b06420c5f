/**
 * Fixed screen measures of the simulated phone, and a helper that adds the far edges to a box.
 */
export interface Rectangle {
  left: number
  top: number
  width: number
  height: number
}

/**
 * For the menu button, 296 + 87 gives right 383 and 51 + 32 gives bottom 83.
 */
export const withEdges = (box: Rectangle) => ({ ...box, right: box.left + box.width, bottom: box.top + box.height })

export const [WIDTH, HEIGHT] = [390, 844]
export const PIXEL_RATIO = 3
export const SAFE_AREA_INSETS = { top: 47, right: 0, bottom: 34, left: 0 }
/** WeChat's own button, which lies over every page. */
export const MENU_BUTTON = { left: 296, top: 51, width: 87, height: 32 }
