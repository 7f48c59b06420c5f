/** How the window's width is shared out, in px. A window width of 0 means that it is not known yet. */
import { clamp } from '@/utils/values'

export const MIN_SIDEBAR_WIDTH = 200
const MAX_SIDEBAR_WIDTH = 480
export const RAIL_WIDTH = 64
/** What the sidebar must leave of the window. */
const MIN_MAIN_WIDTH = 336
const ASSUMED_WINDOW_WIDTH = 820

/** Left and right of the sections together. The style sheets hold the same measures. */
const WIDE_MARGINS = 24
const PHONE_MARGINS = 20
const WORKBENCH_GAP = 8
const WORKBENCH_PADDING = 12
const DIVIDER_WIDTH = 6
/** What the chat needs for the buttons of its message field. */
const MIN_CHAT_WIDTH = 300
/** In a narrower workbench the navigator column would leave the document less than a phone has. */
export const MIN_TWO_COLUMN_WIDTH = 540

const PX_PER_REM = 16

interface WindowShape {
  windowWidth: number
  isWide: boolean
}

export function maxSidebarWidthFor(windowWidth: number): number {
  return clamp((windowWidth || ASSUMED_WINDOW_WIDTH) - MIN_MAIN_WIDTH, MIN_SIDEBAR_WIDTH, MAX_SIDEBAR_WIDTH)
}

/** The sidebar's width is stored in rem. */
export function sidebarWidthFromStored(stored: unknown): number {
  const rem = Number(stored)
  return rem >= 12 && rem <= 30 ? rem * PX_PER_REM : MIN_SIDEBAR_WIDTH
}

export function sidebarWidthToStored(width: number): number {
  return width / PX_PER_REM
}

export function sectionWidthFor(shape: WindowShape & { isCollapsed: boolean; sidebarWidth: number }): number {
  const navigationWidth = shape.isCollapsed ? RAIL_WIDTH : shape.sidebarWidth
  return Math.max(0, shape.windowWidth - (shape.isWide ? navigationWidth + WIDE_MARGINS : PHONE_MARGINS))
}

export function workbenchWidthFor(shape: WindowShape & { sectionWidth: number; isExpanded: boolean }): number {
  if (!shape.isWide) return Math.min(720, 0.8 * shape.windowWidth)
  if (shape.isExpanded) return shape.windowWidth - WIDE_MARGINS
  const room = Math.max(0, shape.sectionWidth - WORKBENCH_GAP)
  return Math.floor(Math.min(650, 0.6 * room, Math.max(room - MIN_CHAT_WIDTH, room / 2)))
}

/** Whether even the narrowest open sidebar leaves too little for two panes. */
export function isCrampedWindow(windowWidth: number): boolean {
  return windowWidth - MIN_SIDEBAR_WIDTH - WIDE_MARGINS < 2 * MIN_CHAT_WIDTH + WORKBENCH_GAP
}

export function chatWidthBeside(workbenchWidth: number, sectionWidth: number): number {
  return Math.max(0, sectionWidth - workbenchWidth - WORKBENCH_GAP)
}

/** What is left for a document beside the navigator column; null stands for a collapsed column. */
export function documentWidthBeside(navigatorWidth: number | null, workbenchWidth: number): number {
  const columnWidth = navigatorWidth === null ? 0 : navigatorWidth + DIVIDER_WIDTH
  return Math.max(0, workbenchWidth - columnWidth - WORKBENCH_PADDING)
}

interface DividerRange {
  minimum: number
  maximum: number
  reset: number
}

/** The navigator column leaves the document 160 px beside the divider. */
export function navigatorDividerRange(panelWidth: number): DividerRange {
  const room = Math.max(0, panelWidth - 160 - DIVIDER_WIDTH)
  return { minimum: Math.min(160, room), maximum: Math.min(480, room), reset: 200 }
}

/** For the height of the upper of two stacked panes. */
export function stackDividerRange(upperHeight: number, lowerHeight: number): DividerRange {
  const total = upperHeight + lowerHeight
  const minimum = Math.min(96, 0.45 * total)
  return { minimum, maximum: total - minimum, reset: total / 2 }
}
