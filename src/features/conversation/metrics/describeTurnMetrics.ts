/*
 * Describes a merged run's status, duration, usage source and token counts as display texts. The
 * caller passes in the current time, so an unfinished run shows a growing duration when this is
 * called again with a later one. Unknown codes get a fallback text or are left out.
 */
import { NO_VALUE } from '@/utils/text'
import { ownValue } from '@/utils/values'
import { formatCount, formatTokenCount } from '../amounts/counts'
import type { MergedTurnRun } from './billing/mergeTurnRuns'

export interface TurnMetricsView {
  status: string
  duration: string
  responses: string
  source: string
  tokens: { label: string; value: string }[]
}

const RunStatusLabels: Readonly<Record<string, string>> = {
  preparing: '准备中',
  queued: '排队中',
  running: '处理中',
  suspended: '已挂起',
  completed: '已完成',
  failed: '失败',
  cancelled: '已取消',
}

const SourceLabels: Readonly<Record<string, string>> = {
  pi_rpc: '运行环境统计',
  combined: '运行环境统计与最终答复整理用量',
  assistant_usage: '模型返回用量',
}

const StatsLabels: Readonly<Record<string, string>> = {
  partial: '本轮统计不完整',
  unavailable: '统计暂不可用',
  legacy: '历史记录',
  available: '统计完整',
}

/**
 * A suspended run counts as finished here, so its duration stops growing.
 */
export function isRunUnfinished({ status }: MergedTurnRun): boolean {
  return status === 'preparing' || status === 'queued' || status === 'running'
}

function secondsText(run: MergedTurnRun, now: number): string {
  // NaN for a finished run, or for a start that cannot be read, selects the recorded duration
  // below.
  const startedAt = isRunUnfinished(run) ? Date.parse(run.active_segment_created_at ?? '') : NaN
  // A start later than `now` gives 0 and not a negative time. One that lies 12340 ms back reads as
  // 12.3 秒.
  const durationMs = Number.isNaN(startedAt) ? run.duration_ms : Math.max(0, now - startedAt)
  return durationMs == null ? NO_VALUE : `${(durationMs / 1000).toFixed(1)} 秒`
}

function sourceText(run: MergedTurnRun): string {
  const source =
    ownValue(SourceLabels, run.usage_source ?? '') ?? (run.usage.request_count ? '统计来源未知' : '尚无本轮用量')
  const isUpdating = run.stats_status === 'partial' && isRunUnfinished(run)
  const stats = isUpdating ? '统计更新中' : ownValue(StatsLabels, run.stats_status ?? '')
  return stats ? `${source} · ${stats}` : source
}

export function describeTurnMetrics(run: MergedTurnRun, now: number): TurnMetricsView {
  const { usage } = run
  // The uncached figure leaves out cache writes: 1000 uncached tokens with 200 written give 800.
  // If either count is missing the difference is NaN, not a misleading number.
  const counts = {
    '输入（含缓存）': usage.input_tokens,
    输出: usage.output_tokens,
    合计: usage.total_tokens,
    非缓存输入: (usage.uncached_input_tokens ?? NaN) - (usage.cache_write_tokens ?? NaN),
    缓存命中: usage.cache_read_tokens,
    缓存写入: usage.cache_write_tokens,
  }
  return {
    status: ownValue(RunStatusLabels, run.status ?? '') ?? '状态未知',
    duration: secondsText(run, now),
    responses: formatCount(usage.request_count),
    source: sourceText(run),
    tokens: Object.entries(counts).map(([label, count]) => ({ label, value: formatTokenCount(count) })),
  }
}
