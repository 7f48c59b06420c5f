import { clamp, isFiniteNumber, isRecord } from '@/utils/values'
import {
  DEFAULT_NAVIGATOR_WIDTH,
  DefaultPaneWeights,
  MAX_NAVIGATOR_WIDTH,
  MIN_NAVIGATOR_WIDTH,
  perPane,
  type PerPane,
} from './paneSizes'

/** What is stored for one user and session. */
interface WorkbenchLayoutRecord {
  /** As the user asked for it; a narrow window shows less without forgetting it. */
  width: number
  weights: PerPane<number>
  collapsed: PerPane<boolean>
}

/** Weights that add up to 1. One unusable weight discards all three. */
function normalizePaneWeights(stored: unknown): PerPane<number> {
  const weights = perPane(pane => (isRecord(stored) ? Number(stored[pane]) : NaN))
  const values = Object.values(weights)
  if (!values.every(weight => Number.isFinite(weight) && weight > 0)) return { ...DefaultPaneWeights }

  const total = values.reduce((sum, weight) => sum + weight, 0)
  return perPane(pane => weights[pane] / total)
}

/** Whatever is missing or unusable takes its default. */
export function layoutRecordFrom(stored: unknown): WorkbenchLayoutRecord {
  const { width, weights, collapsed } = isRecord(stored) ? stored : ({} as Record<string, unknown>)
  const hasWidth = isFiniteNumber(width)
  return {
    width: hasWidth ? clamp(width, MIN_NAVIGATOR_WIDTH, MAX_NAVIGATOR_WIDTH) : DEFAULT_NAVIGATOR_WIDTH,
    weights: normalizePaneWeights(weights),
    collapsed: perPane(pane => isRecord(collapsed) && collapsed[pane] === true),
  }
}
