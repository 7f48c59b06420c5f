/** The parameter sets that a tuning tries, and how each is listed in its batch. */
import type { Fields } from '../../core/body'
import { tunablesOf, windowOf, withTunables } from '../engine/source'
import type { Failure } from '../runs/runRecords'
import { valueOf, type Entry, type Frozen } from '../state'

/** How each candidate scales the source's windows, and the cycle that it gives an analysis. The first is the baseline. */
const Variations: { scale: number; cycle?: number }[] = [
  { scale: 1 },
  { scale: 0.5, cycle: 3 },
  { scale: 1.5, cycle: 10 },
  { scale: 2, cycle: 20 },
  { scale: 6, cycle: 30 },
  { scale: 3, cycle: 1 },
]
const WindowNames = ['window', 'fast', 'slow']

/** One candidate always fails, as one often does. */
const FAILING_INDEX = 4

export function plannedFailure(index: number): Failure | undefined {
  return index === FAILING_INDEX
    ? { code: 'WARMUP_DATA_INSUFFICIENT', message: '预热数据不足，无法计算该组参数' }
    : undefined
}

function withScaledWindows({ asset, code }: Frozen, scale: number): string {
  const own = tunablesOf(code)
  const hasOwn = Object.keys(own).length > 0
  if (asset.kind === 'factor' && !hasOwn) return code
  const windows = Object.entries(hasOwn ? own : { window: 20 }).filter(([name]) => WindowNames.includes(name))
  const scaled = Object.fromEntries(windows.map(([name, value]) => [name, windowOf(value * scale, value)]))
  return withTunables(code, `${asset.kind.toUpperCase()}_PARAMS`, scaled)
}

export function candidateInputs(baseline: Frozen): Frozen[] {
  return Variations.map(({ scale, cycle }, index) => {
    if (index === 0) return baseline
    const { asset, parameters } = baseline
    const varied = asset.kind === 'factor' ? { ...parameters, adjustment_cycle: cycle } : parameters
    return { ...baseline, code: withScaledWindows(baseline, scale), parameters: varied }
  })
}

/** What a tuning makes as large as it can; undefined until the run has succeeded. */
export function scoreOf(run: Entry): number | undefined {
  if (run.value.status !== 'succeeded') return undefined
  const metrics = valueOf(run).metrics as Record<string, number>
  return run.kind === 'factor_analysis' ? metrics.rank_ic_mean : metrics.sharpe
}

export function candidateIdOf(run: Entry): string {
  return `ca${run.id.slice(2)}`
}

export function candidateRow(run: Entry, index: number): Fields {
  const { status, execution_phase, error, metrics, performance_preview, ...input } = valueOf(run)
  const score = scoreOf(run)
  const isFactor = run.kind === 'factor_analysis'
  return {
    ...(isFactor
      ? {
          trial_id: candidateIdOf(run),
          phase: 'research',
          analysis_parameters: input.params,
          factor_parameters: input.factor_parameters,
        }
      : { id: candidateIdOf(run), strategy_parameters: input.strategy_parameters }),
    run_id: run.id,
    index,
    baseline: index === 0,
    status,
    execution_phase,
    error,
    ...(score !== undefined && { metrics, performance_preview, [isFactor ? 'score' : 'objective_value']: score }),
  }
}
