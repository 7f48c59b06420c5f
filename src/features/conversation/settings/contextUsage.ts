import type { RunContext } from '@/services/api/records/runs'
import type { TurnRecord } from '@/services/api/records/sessions'
import type { CompactionConfig } from '@/services/api/records/settings'
import { clamp, isFiniteNumber } from '@/utils/values'

export const Threshold = { min: 50, max: 95, default: 80 }

/** How full the model's context window is. Null is unknown. */
export interface ContextFill {
  tokens: number | null
  limit: number | null
  percent: number | null
}

const finite = (value: unknown) => (isFiniteNumber(value) ? value : null)

function newestContext(turns: readonly TurnRecord[], modelId: string): RunContext | undefined {
  for (let index = turns.length - 1; index >= 0; index--) {
    const measured = turns[index].runs.filter(run => run.model_id === modelId && run.context?.source === 'pi_rpc')
    if (measured.length > 0) return measured[measured.length - 1].context
  }
}

/** What another model counted says nothing about this one. A conversation that has not begun is empty, not unknown. */
export function contextFillOf(
  turns: readonly TurnRecord[],
  model: { id: string; context_window?: number },
  hasBegun: boolean,
): ContextFill {
  const context = newestContext(turns, model.id)
  const missing = hasBegun ? null : 0
  return {
    tokens: finite(context?.tokens) ?? missing,
    limit: finite(context?.limit) ?? finite(model.context_window),
    percent: finite(context?.percent) ?? missing,
  }
}

export function allowedThreshold(percent: unknown): number {
  return clamp(Math.round(finite(percent) ?? Threshold.default), Threshold.min, Threshold.max)
}

export function savedThreshold(compaction: CompactionConfig): number {
  return allowedThreshold(compaction.uses_default ? compaction.default_threshold_percent : compaction.threshold_percent)
}
