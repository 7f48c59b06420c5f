/** The stages of a run, and which of them it is in. The gateway does not always name that one. */
import type { ResearchAssetKind } from '@/services/api/records/research'
import { objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { hasMembers, trimmedText } from '../../../results/format/looseValues'
import { parseServerTime } from '../../../results/format/researchTime'
import { isActiveRunStatus } from '../../../results/runStatus'
import { formatElapsed, spanBetween } from './elapsed'

export type StageState = 'complete' | 'active' | 'failed' | 'cancelled' | 'pending'

export interface RunStageView {
  key: string
  label: string
  state: StageState
  duration: string
  isCurrent: boolean
}

interface Stage {
  key: string
  label: string
  start: number | null
  finish: number | null
  elapsedMs: number | null
}

const FactorStageLabels = {
  task_start: '任务排队',
  factor_build: '构建因子',
  market_data: '对齐行情',
  clean: '清洗标准化',
  returns: '计算收益',
  grouping: '因子分组',
  analysis: '收益与 IC',
  summary: '汇总图表',
  complete: '分析完成',
}

const StrategyStageLabels = {
  task_start: '任务开始',
  queued: '等待计算资源',
  /** Only when the strategy is bound to a factor. */
  factor_build: '构建因子',
  validation: '校验策略与参数',
  engine_start: '提交并启动回测引擎',
  market_init: '加载行情并初始化账户',
  simulation: '按交易日执行回测',
  summary: '汇总指标与交易记录',
  complete: '回测完成',
}

const isOpen = ({ start, finish }: Stage) => start !== null && finish === null
const isFinished = ({ start, finish, elapsedMs }: Stage) => finish !== null || (start === null && elapsedMs !== null)
const isAuthorizing = (run: UnknownRecord) => run.status === 'running' && run.execution_phase === 'authorizing'

export function reportedStage(run: UnknownRecord): string {
  return trimmedText(objectOrEmpty(run.progress).stage)
}

function stagesOf(kind: ResearchAssetKind, run: UnknownRecord): Stage[] {
  const timings = objectOrEmpty(objectOrEmpty(run.progress).stage_timings)
  const buildsFactor =
    kind === 'factor' ||
    reportedStage(run) === 'factor_build' ||
    [run.factor_binding, run.factor_version_snapshot, timings.factor_build].some(hasMembers)

  return Object.entries(kind === 'factor' ? FactorStageLabels : StrategyStageLabels)
    .filter(([key]) => key !== 'factor_build' || buildsFactor)
    .map(([key, label]) => {
      const { started_at, finished_at, elapsed_ms } = objectOrEmpty(timings[key])
      const elapsedMs =
        typeof elapsed_ms === 'number' && Number.isFinite(elapsed_ms) && elapsed_ms >= 0 ? elapsed_ms : null
      return { key, label, start: parseServerTime(started_at), finish: parseServerTime(finished_at), elapsedMs }
    })
}

function currentFactorStage(run: UnknownRecord, stages: Stage[]): string | undefined {
  if (run.status === 'queued') return 'task_start'
  if (reportedStage(run)) return reportedStage(run)
  const neverStarted = parseServerTime(run.started_at) === null && stages.every(({ start }) => start === null)
  return isAuthorizing(run) || (!isActiveRunStatus(run.status) && neverStarted) ? 'task_start' : undefined
}

function currentStrategyStage(run: UnknownRecord, stages: Stage[]): string | undefined {
  if (reportedStage(run)) return reportedStage(run)
  const open = stages.filter(isOpen).map(({ key }) => key)
  if (run.status === 'queued' || (isAuthorizing(run) && open.includes('queued'))) return 'queued'
  return isActiveRunStatus(run.status) && open.length === 1 ? open[0] : undefined
}

function stageDuration(stage: Stage, isUnderWay: boolean, now: number): number | null {
  const countsOn = isUnderWay && isOpen(stage)
  if (!countsOn && stage.elapsedMs !== null) return stage.elapsedMs
  const span = spanBetween(stage.start, countsOn ? now : stage.finish)
  return span === null ? null : Math.max(0, span)
}

/** The wait of an analysis has no timing of its own: it lasts until the factor is built. */
function queueDuration(run: UnknownRecord, buildStart: number | null, isCurrent: boolean, now: number) {
  const ownEnd = isActiveRunStatus(run.status) ? now : parseServerTime(run.finished_at)
  return spanBetween(parseServerTime(run.created_at), buildStart ?? (isCurrent ? ownEnd : null))
}

export function runStages(kind: ResearchAssetKind, run: UnknownRecord, now: number): RunStageView[] {
  const stages = stagesOf(kind, run)
  const currentKey = kind === 'factor' ? currentFactorStage(run, stages) : currentStrategyStage(run, stages)
  const current = stages.findIndex(({ key }) => key === currentKey)
  const failure = run.status === 'failed' || run.status === 'cancelled' ? run.status : undefined
  const open = stages.filter(isOpen)

  function stateOf(stage: Stage, index: number): StageState {
    const isToldByTiming = kind === 'strategy' && current < 0
    if (run.status === 'succeeded' || index < current || (isToldByTiming && isFinished(stage))) return 'complete'
    if (index === current) return failure ?? 'active'
    const endedHere = isToldByTiming && !reportedStage(run) && open.length === 1 && open[0] === stage
    return failure && endedHere ? failure : 'pending'
  }

  return stages.map((stage, index) => {
    const isCurrent = index === current
    const duration =
      kind === 'factor' && index === 0
        ? queueDuration(run, stages[1].start, isCurrent, now)
        : stageDuration(stage, isCurrent && isActiveRunStatus(run.status), now)
    return {
      key: stage.key,
      label: stage.label,
      state: stateOf(stage, index),
      duration: formatElapsed(duration),
      isCurrent: isCurrent && run.status !== 'succeeded',
    }
  })
}
