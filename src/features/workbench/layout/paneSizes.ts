/** The sizes of the workbench's navigation column and of the three panes stacked in it, in px. */
import { clamp } from '@/utils/values'

const WorkbenchPaneIds = ['files', 'factors', 'strategies'] as const
export type WorkbenchPaneId = (typeof WorkbenchPaneIds)[number]
export type PerPane<T> = Record<WorkbenchPaneId, T>

export const DefaultPaneWeights: Readonly<PerPane<number>> = { files: 0.4, factors: 0.3, strategies: 0.3 }

export const DEFAULT_NAVIGATOR_WIDTH = 200
export const MIN_NAVIGATOR_WIDTH = 160
export const MAX_NAVIGATOR_WIDTH = 480
/** What the column always leaves to the divider and the document. */
const DOCUMENT_RESERVE = 166
const COLLAPSED_PANE_HEIGHT = 38
const PANE_GAP = 6
const MIN_PANE_HEIGHT = 96
const MIN_SHARE_OF_PAIR = 0.45

export function perPane<T>(valueOf: (pane: WorkbenchPaneId) => T): PerPane<T> {
  return { files: valueOf('files'), factors: valueOf('factors'), strategies: valueOf('strategies') }
}

export function clampNavigatorWidth(width: number, available: number): number {
  const upper = clamp(Math.floor(available - DOCUMENT_RESERVE), 0, MAX_NAVIGATOR_WIDTH)
  const lower = Math.min(MIN_NAVIGATOR_WIDTH, upper)
  return clamp(Number.isFinite(width) ? Math.round(width) : DEFAULT_NAVIGATOR_WIDTH, lower, upper)
}

/** Open panes share the space by weight. One that would get too little takes the minimum, and the rest share anew. */
export function distributePaneHeights(
  height: number,
  weights: PerPane<number>,
  collapsed: PerPane<boolean>,
): PerPane<number> {
  const heights = perPane(() => COLLAPSED_PANE_HEIGHT)
  let pending = WorkbenchPaneIds.filter(pane => !collapsed[pane])
  if (pending.length === 0) return heights

  const collapsedCount = WorkbenchPaneIds.length - pending.length
  let remaining = Math.max(0, height - COLLAPSED_PANE_HEIGHT * collapsedCount - PANE_GAP * (pending.length - 1))
  const minimum = Math.min(MIN_PANE_HEIGHT, remaining / pending.length)

  while (pending.length > 0) {
    const total = pending.reduce((sum, pane) => sum + weights[pane], 0)
    for (const pane of pending) heights[pane] = total ? (remaining * weights[pane]) / total : remaining / pending.length

    const tooSmall = pending.filter(pane => heights[pane] < minimum)
    if (tooSmall.length === 0) break
    for (const pane of tooSmall) heights[pane] = minimum
    remaining -= minimum * tooSmall.length
    pending = pending.filter(pane => !tooSmall.includes(pane))
  }
  return heights
}

/** Moves the boundary between two neighbours so that `first` gets `height`. The third pane keeps its weight. */
export function resizePaneWeights(
  weights: PerPane<number>,
  heights: PerPane<number>,
  first: WorkbenchPaneId,
  second: WorkbenchPaneId,
  height: number,
): PerPane<number> {
  const pairHeight = heights[first] + heights[second]
  if (pairHeight <= 0) return weights

  const limit = Math.min(MIN_PANE_HEIGHT, MIN_SHARE_OF_PAIR * pairHeight)
  const share = clamp(height, limit, pairHeight - limit) / pairHeight
  const pairWeight = weights[first] + weights[second]
  return { ...weights, [first]: pairWeight * share, [second]: pairWeight * (1 - share) }
}
