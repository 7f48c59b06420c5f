/** The rows of the three quality cards, and how a row shows. Before the first load all values are null. */
import { NO_VALUE } from '@/utils/text'
import { objectOrEmpty } from '@/utils/values'
import { MetricFormatKinds } from './glossary/formatKinds'
import { glossaryEntry, type MetricId } from './glossary/glossary'
import { metricGrade, type MetricGrade } from './grades'
import { formatMetricValue, signColor } from './metricFormat'
import type { MetricAnchor, MetricInfo } from './metricInfo'
import {
  insufficientDaysNote,
  isCostAvailable,
  performanceMetricValue,
  qualityFigure,
  type SimulationPerformance,
} from './performanceRecord'

export interface PerformanceMetricRow {
  /** Null for a count that breaks down the row above it. */
  metric: MetricId | null
  label: string
  value: number | null
  note?: string | null
  /** Set when the sample is too short. */
  gapHint?: string | null
  /** Why this account never has the metric. */
  unavailable?: string
  colorBySign?: boolean
  details?: { label: string; value: number | null; color: string }[]
}

type Performance = SimulationPerformance | null

/**
 * Shown as the reason a metric can never be had, which is a different case from a sample that is
 * still too short.
 */
const Unavailable = {
  holdDays: '股票撮合流水未提供可靠的开平时间配对',
  cost: '股票撮合核心不回传手续费；按费率表反推会与真实扣费对不上',
  turnover: '成交额需合约乘数换算，当前数据源未提供；漏乘会小一到三个数量级，故不显示',
}

const RiskLabels: [MetricId, string][] = [
  ['calmar_ratio', '卡玛比率'],
  ['downside_volatility', '下行波动率'],
  ['var_95', 'VaR 95%（单日）'],
  ['cvar_95', 'CVaR 95%（尾部均值）'],
  ['win_rate', '日胜率'],
  ['max_underwater_days', '最长水下期'],
]

/** Makes rows and notes of a record whose keys are the ids of the metrics. */
function readerOf(quality: SimulationPerformance['tradeQuality'] | undefined) {
  const figure = (key: string) => qualityFigure(quality, key)
  return {
    figure,
    row(metric: MetricId, label: string, rest: Partial<PerformanceMetricRow> = {}): PerformanceMetricRow {
      // `rest` is spread last, so a `value` in it replaces the figure looked up by metric id; the
      // holding time row relies on this to read `avgHoldTime`. A row with an `unavailable` reason
      // gets null even if the record holds a number.
      return { metric, label, value: rest.unavailable ? null : figure(metric), ...rest }
    },
    /** "6/10 平仓"; none unless every count is known. */
    note(keys: string[], unit: string): string | null {
      // A count of 0 is known and stays, so no wins in 10 closes reads "0/10 平仓". A single null
      // drops the whole note, since a joined text would show a gap in its place.
      const counts = keys.map(figure)
      return counts.includes(null) ? null : `${counts.join('/')} ${unit}`
    },
  }
}

export function riskAdjustedRows(record: Performance): PerformanceMetricRow[] {
  // Value and hint both consult the record's `insufficient` entries, so a metric listed there has
  // its figure withheld as null while the hint tells how many days are needed.
  return RiskLabels.map(([metric, label]) => ({
    metric,
    label,
    value: performanceMetricValue(record, metric),
    gapHint: insufficientDaysNote(record, metric),
  }))
}

export function tradeQualityRows(record: Performance, isStock: boolean): PerformanceMetricRow[] {
  const { figure, row, note } = readerOf(record?.tradeQuality)
  const grossLoss = figure('grossLoss')
  // The loss is negated for display: 500 shows as -500. The `&&` lets null and 0 through
  // unchanged, because negating null would turn an unknown loss into a zero.
  const details = [
    { label: '平仓盈利', value: figure('grossProfit'), color: signColor(1) },
    { label: '平仓亏损', value: grossLoss && -grossLoss, color: signColor(-1) },
  ]
  // Only the last row depends on the market: stock accounts get a holding row marked unavailable,
  // the others the average holding time.
  return [
    row('tradeCount', '总成交笔数'),
    row('winRate', '胜率', { note: note(['winCount', 'closeCount'], '平仓') }),
    row('profitLossRatio', '盈亏比（均盈/均亏）'),
    row('profitFactor', 'Profit Factor'),
    row('expectancy', '期望值 / 笔', { colorBySign: true, note: note(['closeCount'], '笔平仓') }),
    row('maxSingleWin', '单笔最大盈利', { colorBySign: true }),
    row('maxSingleLoss', '单笔最大亏损', { colorBySign: true }),
    row('closePnlTotal', '平仓盈亏', { colorBySign: true, details }),
    isStock
      ? row('holdDays', '平均持仓天数', { unavailable: Unavailable.holdDays })
      : row('holdTime', '平均持仓时长', { value: figure('avgHoldTime') }),
  ]
}

export function executionQualityRows(record: Performance, isStock: boolean): PerformanceMetricRow[] {
  // Order counts and rates come from the execution record, while the cost and turnover rows
  // further down come from the trade record. Each reader must be used with its own metrics, or the
  // lookup finds nothing.
  const [orders, trades] = [readerOf(record?.execQuality), readerOf(record?.tradeQuality)]
  const reasons = objectOrEmpty(record?.execQuality.rejectByReason)
  const cost = isCostAvailable(record?.tradeQuality, isStock) ? {} : { unavailable: Unavailable.cost }
  // Turnover must be declared available with a strict true; a missing flag leaves both turnover
  // rows unavailable. Cost differs: without a flag it falls back to the kind of account.
  const turnover = record?.tradeQuality.turnoverAvailable === true ? {} : { unavailable: Unavailable.turnover }
  // The reject reasons are spread in right after the reject rate because they break it down. Their
  // null metric makes them format as plain integers and keeps them out of grading.
  return [
    orders.row('rejectRate', isStock ? '废单率' : '拒单率', { note: orders.note(['rejectCount'], '笔') }),
    ...Object.keys(reasons).map(reason => ({
      metric: null,
      label: `— ${reason}`,
      value: qualityFigure(reasons, reason),
    })),
    orders.row('cancelRate', '撤单率', { note: orders.note(['cancelCount'], '笔') }),
    orders.row('fillRate', isStock ? '委托成交率' : '成交率', {
      note: orders.note(['filledCount', 'orderCount'], '委托'),
    }),
    trades.row('costErosion', isStock ? '费用侵蚀率' : '手续费侵蚀率', cost),
    trades.row('turnover', '累计成交额', turnover),
    trades.row('dailyTurnoverRatio', '日均换手', turnover),
  ]
}

/**
 * The hint is tested before the value, since a withheld figure is null and would otherwise read as
 * merely missing. A row without a metric is a count, hence the 'int' format.
 */
export function metricValueText({ metric, value, gapHint, unavailable }: PerformanceMetricRow): string {
  if (gapHint) return '数据不足'
  if (unavailable) return '不可得'
  return formatMetricValue(value, metric ? MetricFormatKinds[metric] : 'int') ?? NO_VALUE
}

/**
 * Zero and null both give undefined, so a flat result takes no gain or loss colour.
 */
export function metricValueColor({ colorBySign, value }: PerformanceMetricRow): string | undefined {
  return colorBySign && value ? signColor(value) : undefined
}

/**
 * Grades nothing that has no metric, too few days or no source, so a verdict never stands beside a
 * text that says there is no figure.
 */
export function metricVerdict({ metric, value, gapHint, unavailable }: PerformanceMetricRow): MetricGrade | undefined {
  return !metric || gapHint || unavailable ? undefined : metricGrade(glossaryEntry(metric)?.scale, value)
}

/**
 * Carries the number twice, as display text and as `rawValue`. The key is empty for a reject
 * reason, which has no metric id. Details are formatted as money, whatever the row's own format.
 */
export function toMetricInfo(row: PerformanceMetricRow, anchor?: MetricAnchor): MetricInfo {
  return {
    key: row.metric ?? '',
    label: row.label,
    value: metricValueText(row),
    rawValue: row.value,
    gapHint: row.gapHint,
    unavailable: row.unavailable,
    details: row.details?.map(detail => ({ ...detail, value: formatMetricValue(detail.value, 'money') ?? NO_VALUE })),
    anchor,
  }
}
