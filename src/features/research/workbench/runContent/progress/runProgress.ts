import type { ResearchAssetKind } from '@/services/api/records/research'
import { NO_VALUE } from '@/utils/text'
import { clamp, isCount, objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { formatPlainNumber } from '../../../results/format/numberText'
import { parseServerTime } from '../../../results/format/researchTime'
import { isActiveRunStatus } from '../../../results/runStatus'
import { formatElapsed, spanBetween } from './elapsed'
import { runCreditSummary } from './runCredits'
import { reportedStage, runStages, type RunStageView, type StageState } from './runStages'

interface RunProgressView {
  stages: RunStageView[]
  /** Null when the run has not reported one. */
  percent: number | null
  duration: string
  summary: string
  resources: { label: string; value: string; note?: string }[]
}

const BYTES_PER_GIB = 1024 ** 3
const FailureSuffixes: Partial<Record<StageState, string>> = { failed: ' · 失败', cancelled: ' · 已停止' }

function percentOf(kind: ResearchAssetKind, run: UnknownRecord): number | null {
  if (run.status === 'succeeded') return 100
  const { percent } = objectOrEmpty(run.progress)
  if (typeof percent === 'number' && Number.isFinite(percent)) return clamp(percent, 0, 100)
  return kind === 'factor' ? 0 : null
}

function summaryOf(kind: ResearchAssetKind, run: UnknownRecord, stages: RunStageView[]): string {
  if (run.status === 'succeeded') return `${stages.length} 个阶段全部完成`
  const current = stages.find(stage => stage.isCurrent)
  if (kind === 'factor') return current ? current.label + (FailureSuffixes[current.state] ?? '') : '阶段未知 · 状态未知'
  return current?.label ?? (reportedStage(run) ? `未知阶段：${reportedStage(run)}` : '阶段信息暂不可用')
}

export function buildRunProgress(kind: ResearchAssetKind, run: UnknownRecord, now: number): RunProgressView {
  const stages = runStages(kind, run, now)
  const end = isActiveRunStatus(run.status) ? now : parseServerTime(run.finished_at)
  const duration = formatElapsed(spanBetween(parseServerTime(run.created_at), end))
  const memory = isCount(run.peak_rss_bytes) ? `${formatPlainNumber(run.peak_rss_bytes / BYTES_PER_GIB)} GiB` : NO_VALUE

  return {
    stages,
    percent: percentOf(kind, run),
    duration,
    summary: summaryOf(kind, run, stages),
    resources: [
      { label: '总耗时', value: duration },
      { label: '内存峰值', value: memory },
      { label: '消耗算力', ...runCreditSummary(run) },
    ],
  }
}
