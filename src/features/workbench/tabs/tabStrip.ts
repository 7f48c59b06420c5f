/** The rules of the workbench's tab strip. Lengths are px. */
import type { ElementRect, WindowSize } from '@/platform/screen/window'
import type { WorkspaceTab } from '@/stores/next/workbench/types'

const POPUP_WIDTH = 240
const POPUP_GAP = 4
const EDGE_MARGIN = 8
const ASSUMED_WINDOW = { width: 390, height: 700 }
const OVERFLOW_BUTTON_WIDTH = 26
/** Measured widths are fractions; less than a pixel too much is no overflow. */
const ROUNDING_SLACK = 1
const OPTION_HEIGHT = 48
const LIST_FRAME = 12
const MAX_LIST_HEIGHT = 360

export const TAB_MENU_HEIGHT = 250

interface CloseChoice {
  label: string
  /** In strip order; empty when the choice would close nothing. */
  ids: string[]
}

export function closeChoices(tabs: readonly WorkspaceTab[], menuTabId: string): CloseChoice[] {
  const ids = tabs.map(tab => tab.id)
  const index = ids.indexOf(menuTabId)
  return [
    { label: '关闭当前标签', ids: [menuTabId] },
    { label: '关闭其他标签', ids: ids.filter(id => id !== menuTabId) },
    { label: '关闭左侧标签', ids: ids.slice(0, index) },
    { label: '关闭右侧标签', ids: ids.slice(index + 1) },
    { label: '关闭全部标签', ids },
  ]
}

export function tabStatus(tab: WorkspaceTab): string {
  return [tab.dirty && '未保存', tab.readOnly && '只读'].filter(Boolean).join(' · ')
}

export function isMenuKey({ key, shiftKey }: { key: string; shiftKey: boolean }): boolean {
  return key === 'ContextMenu' || key === 'Apps' || (key === 'F10' && shiftKey)
}

export function rowOverflows(stripWidth: number, rowWidth: number): boolean {
  return rowWidth > stripWidth - OVERFLOW_BUTTON_WIDTH + ROUNDING_SLACK
}

/** Whether the whole tab can be seen in the scrolling part of the strip. */
export function isTabInSight(tab: ElementRect, scroller: ElementRect): boolean {
  const start = (tab.left ?? 0) - (scroller.left ?? 0)
  return start > -ROUNDING_SLACK && start + (tab.width ?? 0) < (scroller.width ?? 0) + ROUNDING_SLACK
}

export function overflowListHeight(tabCount: number): number {
  return Math.min(MAX_LIST_HEIGHT, OPTION_HEIGHT * tabCount + LIST_FRAME)
}

/** Under the strip's right end, as far as the window allows. */
export function placeTabMenu(strip: ElementRect, windowSize: WindowSize, popupHeight: number) {
  const { width = ASSUMED_WINDOW.width, height = ASSUMED_WINDOW.height } = windowSize
  const right = strip.right ?? (strip.left ?? 0) + (strip.width ?? 0)
  const bottom = strip.bottom ?? (strip.top ?? 0) + (strip.height ?? 0)
  return {
    left: Math.max(EDGE_MARGIN, Math.min(width - EDGE_MARGIN, right) - POPUP_WIDTH),
    top: Math.max(EDGE_MARGIN, Math.min(height - popupHeight - EDGE_MARGIN, bottom + POPUP_GAP)),
  }
}
