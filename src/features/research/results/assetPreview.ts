/** What a library card tells of an asset's latest successful run, from the list item alone. */
import type { ResearchAssetKind } from '@/services/api/records/research'
import { NO_VALUE } from '@/utils/text'
import { isRecord, listOrEmpty, objectOrEmpty, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { toneOf, type Tone } from './format/colors'
import {
  firstPresent,
  hasMembers,
  isFilled,
  isPercentText,
  lastNumber,
  ratioOrNull,
  valueText,
} from './format/looseValues'
import { formatFixedPercent, formatPlainNumber } from './format/numberText'
import { runStatusLabel } from './runStatus'

/**
 * A longer curve loses its oldest points: of 60, the last 48 remain.
 */
const MAX_CURVE_POINTS = 48
const UnfinishedStatuses = ['queued', 'running', 'pending', 'authorizing']

interface PreviewMetric {
  key: string
  label: string
  value: string
  tone: Tone
  available: boolean
}

export interface AssetPreview {
  successful: boolean
  metrics: PreviewMetric[]
  curve: number[]
  /** The curve is drawn in the colour of a gain. */
  positive: boolean
  latestStatus: string
  /** Stands in for a missing curve. */
  empty: string
  runCount: number | null
  versionCount: number | null
}

/**
 * Expects a figure that is not null. A strategy's 0.25 is multiplied to 25 before the sign is
 * added, while a factor value that was already sent as percent text keeps its own digits.
 */
function figureText(kind: ResearchAssetKind, key: string, sent: unknown, figure: number): string {
  if (key === 'sharpe') return formatPlainNumber(figure)
  if (kind === 'strategy') return `${formatPlainNumber(figure * 100)}%`
  return isPercentText(sent) ? sent.trim() : formatFixedPercent(figure)
}

/**
 * Just strategies fall back to the run's full metrics; a factor shows what its preview holds or
 * nothing.
 */
function previewMetrics(kind: ResearchAssetKind, run: UnknownRecord): PreviewMetric[] {
  const preview = objectOrEmpty(run.performance_preview)
  const fallback = kind === 'strategy' ? objectOrEmpty(run.metrics) : {}

  function metric(key: string, alias: string, label: string): PreviewMetric {
    // The main name is tried in both places before the alias, so a `sharpe` in the metrics wins
    // over a `sharpe_ratio` in the preview. A 0 in the preview is kept, because ?? passes over
    // null and undefined alone.
    const sent = [key, alias].map(name => preview[name] ?? fallback[name]).find(isFilled)
    const figure = kind === 'factor' ? ratioOrNull(sent) : toNumberOrNull(sent)
    const value = figure === null ? NO_VALUE : figureText(kind, key, sent, figure)
    // The flag makes a drawdown of 0.1 and one of -0.1 equally negative.
    return { key, label, value, tone: toneOf(figure, key === 'max_drawdown'), available: figure !== null }
  }

  // assetPreview reads the total return as the first entry, so this order must hold.
  return [
    metric('total_return', 'return', kind === 'factor' ? '因子收益' : '总收益'),
    metric('sharpe', 'sharpe_ratio', '夏普比率'),
    metric('max_drawdown', 'maximum_drawdown', '最大回撤'),
  ]
}

/** A curve with a hole would mislead, so one unreadable point hides it all. */
function previewCurve(run: UnknownRecord): number[] {
  const points = listOrEmpty(firstPresent(objectOrEmpty(run.performance_preview), ['curve', 'equity_curve', 'equity']))
  const values = points
    .map(point => lastNumber(isRecord(point) ? firstPresent(point, ['equity', 'v', 'value']) : point))
    .filter((value): value is number => value !== null)
  // The lengths are compared before the cut, so an unreadable point hides the curve even if it
  // lies outside the last 48. A single point makes no line and gives an empty curve too.
  return values.length >= 2 && values.length === points.length ? values.slice(-MAX_CURVE_POINTS) : []
}

/**
 * Judges by the successful run first: an asset that has one is told that the curve is missing,
 * even if its latest run failed.
 */
function emptyText(successful: boolean, latestStatus: string): string {
  if (successful) return '暂无收益曲线'
  if (!latestStatus) return '暂无成功运行预览'
  return UnfinishedStatuses.includes(latestStatus) ? '运行中，等待成功结果' : '最近运行未成功，暂无成功预览'
}

export function assetPreview(value: unknown, kind: ResearchAssetKind): AssetPreview {
  const item = objectOrEmpty(value)
  const candidate = objectOrEmpty(item.latest_successful_run)
  // A run without a status counts as succeeded, but an empty object does not count as a run.
  const successful = hasMembers(candidate) && (candidate.status ?? 'succeeded') === 'succeeded'
  // With an empty run the metrics become placeholders and the curve is empty, so no separate path
  // is needed.
  const run = successful ? candidate : {}
  const metrics = previewMetrics(kind, run)
  const curve = previewCurve(run)
  const returnTone = metrics[0].tone
  // Comes from the latest run of any outcome, which may be newer than the successful one that
  // supplies the figures.
  const status = valueText(objectOrEmpty(item.latest_run).status)

  // Strategies keep all three metrics, placeholders included; factors drop the unavailable ones.
  // If the return is zero or missing, the ends of the curve decide `positive`: [1, 0.9] is a loss,
  // and no curve at all counts as a gain.
  return {
    successful,
    metrics: metrics.filter(metric => kind === 'strategy' || metric.available),
    curve,
    positive:
      returnTone === 'neutral' ? !curve.length || curve[curve.length - 1] >= curve[0] : returnTone === 'positive',
    latestStatus: status ? `最近${kind === 'factor' ? '分析' : '回测'}：${runStatusLabel(status)}` : '尚未运行',
    empty: emptyText(successful, status),
    runCount: toNumberOrNull(kind === 'factor' ? item.analysis_count : item.backtest_count),
    versionCount: toNumberOrNull(item.version_count),
  }
}
