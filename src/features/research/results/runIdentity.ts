/** The gateway may retry a run under the same id. Whatever is shown or cached of it belongs to one attempt. */
import type { ResearchAssetKind } from '@/services/api/records/research'
import { attemptKey } from '@/services/realtime/research/researchMerge'
import { isNonBlankText, objectOrEmpty } from '@/utils/values'
import { hasMembers, isFilled, valueText } from './format/looseValues'
import { isTerminalResearchStatus } from './runStatus'

export function runAttempt(run: unknown): string {
  return attemptKey(run) ?? 'default'
}

export function hasAttemptFields(run: unknown): boolean {
  return attemptKey(run) !== null
}

/** False when either record names no attempt. */
export function isOtherAttempt(first: unknown, second: unknown): boolean {
  return hasAttemptFields(first) && hasAttemptFields(second) && runAttempt(first) !== runAttempt(second)
}

/** Equal for two records exactly when they tell of the same attempt of the same run. */
export function runKey(run: unknown): string {
  return JSON.stringify([objectOrEmpty(run).id, runAttempt(run)])
}

/** A record of another attempt replaces the shown one whole: no old result may outlive its attempt. */
export function mergeRunAttempt<Run extends object>(
  current: Run | null | undefined,
  incoming: Partial<Run>,
  extra: Partial<Run> = {},
): Run {
  const newer = { ...incoming, ...extra }
  return (isOtherAttempt(current, newer) ? newer : { ...current, ...newer }) as Run
}

export function isNonTuningRun(value: unknown): boolean {
  const run = objectOrEmpty(value)
  return !isFilled(run.tuning_id) && !valueText(run.purpose).startsWith('tuning_')
}

/** Whether the run's frozen source and parameters can be put back into its document. A failed run's can. */
export function isRestorableRun(kind: ResearchAssetKind, value: unknown, assetId: string): boolean {
  const run = objectOrEmpty(value)
  return (
    isNonTuningRun(run) &&
    (valueText(run.factor_id) || valueText(run.strategy_id)) === assetId &&
    isTerminalResearchStatus(run.status) &&
    isNonBlankText(run.code) &&
    hasMembers(kind === 'factor' ? run.params : run.parameters)
  )
}
