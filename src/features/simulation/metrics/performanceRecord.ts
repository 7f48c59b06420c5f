/** The analysis that the gateway computes from an account's daily settlements. Returns and rates are fractions. */
import { valueText } from '@/features/research/results/format/looseValues'
import { NO_VALUE } from '@/utils/text'
import {
  isFiniteNumber,
  isRecord,
  objectOrEmpty,
  ownValue,
  plainFieldsOf,
  recordsIn,
  toNumberOrNull,
  type UnknownRecord,
} from '@/utils/values'
import { firstFiniteField } from '../format/numbers'

export interface DailyReturnPoint {
  /** "YYYYMMDD" or "YYYY-MM-DD". */
  date: string
  ret: number | null
}

export interface MonthlyReturn {
  /** "YYYYMM" or "YYYY-MM", possibly with a day. */
  month: string
  ret: number | null
  days: number
}

export interface DrawdownEpisode {
  peak_date: string
  trough_date: string
  /** Null while the peak has not been regained. */
  recover_date: string | null
  depth: number | null
  fall_days: number | null
  recover_days: number | null
  total_days: number | null
}

export interface SimulationPerformance {
  /** Over the whole life of the account, whatever range was asked for. */
  performance: Record<string, number | null>
  /** Oldest first; null when the reply has no such list. */
  daily: DailyReturnPoint[] | null
  /** Oldest first. */
  monthly: MonthlyReturn[]
  /** Deepest first. */
  drawdowns: DrawdownEpisode[]
  tradeQuality: UnknownRecord
  execQuality: UnknownRecord
  /** By metric: the trading days that it needs, and those there are. */
  insufficient: UnknownRecord
  /** The settlement that the figures rest on; may be empty. */
  updateTime: string
}

/** Beside its own name: a metric's other keys in `performance`, then its keys in `accountMetrics`. */
const MetricKeys: Record<string, [aliases: string[], accountKeys?: string[]]> = {
  total_return: [
    ['totalReturn', 'totalReturnRate'],
    ['totalReturnRate', 'totalReturn'],
  ],
  annual_return: [['annualReturn'], ['annualReturn']],
  volatility: [[]],
  downside_volatility: [['downsideVolatility']],
  sharpe_ratio: [['sharpeRatio'], ['sharpeRatio']],
  sortino_ratio: [['sortinoRatio'], ['sortinoRatio']],
  calmar_ratio: [['calmarRatio']],
  max_drawdown: [['maxDrawdown'], ['maxDrawdown']],
  current_drawdown: [['currentDrawdown'], ['currentDrawdown']],
  max_underwater_days: [['maxUnderwaterDays']],
  var_95: [['var95']],
  cvar_95: [['cvar95']],
  win_rate: [['winRate']],
  profit_factor: [['profitFactor']],
  avg_return: [['avgReturn']],
  best_day: [['bestDay']],
  worst_day: [['worstDay']],
  trading_days: [['tradingDays']],
}

function readMetrics(reply: UnknownRecord): SimulationPerformance['performance'] {
  const raw = objectOrEmpty(reply.performance)
  const accountMetrics = isRecord(raw.accountMetrics) ? raw.accountMetrics : objectOrEmpty(reply.accountMetrics)
  return Object.fromEntries(
    Object.entries(MetricKeys).map(([metric, [aliases, accountKeys = []]]) => [
      metric,
      firstFiniteField(raw, metric, ...aliases) ?? firstFiniteField(accountMetrics, ...accountKeys),
    ]),
  )
}

function readEpisode(episode: UnknownRecord): DrawdownEpisode {
  return {
    peak_date: valueText(episode.peak_date),
    trough_date: valueText(episode.trough_date),
    recover_date: valueText(episode.recover_date) || null,
    depth: toNumberOrNull(episode.depth),
    fall_days: toNumberOrNull(episode.fall_days),
    recover_days: toNumberOrNull(episode.recover_days),
    total_days: toNumberOrNull(episode.total_days),
  }
}

const rowsIn = (list: unknown) => recordsIn(list).map(plainFieldsOf)

export function normalizePerformance(reply: UnknownRecord): SimulationPerformance {
  const daily = rowsIn(reply.daily).map(({ date, ret }) => ({ date: valueText(date), ret: toNumberOrNull(ret) }))
  return {
    performance: readMetrics(reply),
    daily: Array.isArray(reply.daily) ? daily : null,
    monthly: rowsIn(reply.monthly).map(({ month, ret, days }) => ({
      month: valueText(month),
      ret: toNumberOrNull(ret),
      days: toNumberOrNull(days) ?? 0,
    })),
    drawdowns: rowsIn(reply.drawdowns).map(readEpisode),
    tradeQuality: objectOrEmpty(reply.tradeQuality),
    execQuality: objectOrEmpty(reply.execQuality),
    insufficient: objectOrEmpty(reply.insufficient),
    updateTime: valueText(plainFieldsOf(reply).updateTime),
  }
}

/** A figure from too few days would mislead, so it is withheld even when the gateway sends one. */
export function performanceMetricValue(record: SimulationPerformance | null, metric: string): number | null {
  if (!record || ownValue(record.insufficient, metric) !== undefined) return null
  return ownValue(record.performance, metric) ?? null
}

export function insufficientDaysNote(record: SimulationPerformance | null, metric: string): string | null {
  const gap = record && ownValue(record.insufficient, metric)
  if (!gap) return null
  const { need, have } = objectOrEmpty(gap)
  return `需 ${toNumberOrNull(need) ?? NO_VALUE} 日 · 当前 ${toNumberOrNull(have) ?? NO_VALUE} 日`
}

/** The quality records count numbers only: numeric text is no figure there. */
export function qualityFigure(quality: UnknownRecord | undefined, key: string): number | null {
  const value = quality?.[key]
  return isFiniteNumber(value) ? value : null
}

/** Unless the gateway says otherwise, only futures accounts are told their fees. */
export function isCostAvailable(tradeQuality: UnknownRecord | undefined, isStock: boolean): boolean {
  return Boolean(tradeQuality?.costAvailable ?? !isStock)
}
