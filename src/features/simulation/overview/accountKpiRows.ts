/** The indicators of an account. Those that its present equity can tell are live; the others are as last settled. */
import { NO_VALUE } from '@/utils/text'
import type { UnknownRecord } from '@/utils/values'
import type { SimulationFunds, SimulationMarket } from '../api/records'
import { firstFiniteField, signTone } from '../format/numbers'
import { formatMetricValue, type MetricFormatKind } from '../metrics/metricFormat'
import { compoundNavSeries } from '../metrics/navSeries'
import {
  insufficientDaysNote,
  normalizePerformance,
  performanceMetricValue,
  type SimulationPerformance,
} from '../metrics/performanceRecord'
import type { Figure } from './figure'
import { accountEquity } from './funds'

/** A drawdown of less than this counts as standing at the peak. */
const UNDERWATER = -0.001

/**
 * `satisfies` checks each entry yet keeps the literal keys, and `Reading.key` is built from those.
 * A new indicator therefore has to be added here before a reading can use it.
 */
const Indicators = {
  netValue: { label: '单位净值', kind: 'num4' },
  total_return: { label: '累计收益率', kind: 'pct', isToned: true },
  totalPnl: { label: '累计收益', kind: 'money', isToned: true },
  annual_return: { label: '年化收益', kind: 'pct', isToned: true },
  volatility: { label: '年化波动', kind: 'pct' },
  sharpe_ratio: { label: '夏普比率', kind: 'num' },
  sortino_ratio: { label: '索提诺', kind: 'num' },
  max_drawdown: { label: '最大回撤', kind: 'pct' },
  current_drawdown: { label: '当前回撤', kind: 'pct' },
  floatPnl: { label: '浮动盈亏', kind: 'money', isToned: true },
} satisfies Record<string, Indicator>

interface Indicator {
  label: string
  kind: MetricFormatKind
  isToned?: boolean
}

/**
 * A value on its way to becoming a `Figure`; label, format and tone are looked up later by its
 * key.
 */
interface Reading {
  key: keyof typeof Indicators
  value: number | null
  note: string
  /** A live value needs no history, so it is never short of days. */
  isLive?: boolean
}

/**
 * Reads the count straight from `performance`, so it shows even where metrics are withheld for
 * lack of days. A missing count reads as 0.
 */
const daysNote = (record: SimulationPerformance) => `${record.performance.trading_days ?? 0} 个交易日`

function returnReadings(record: SimulationPerformance, equity: number | null, principal: number | null): Reading[] {
  // The principal is a divisor, so 0 is refused along with null, while an equity of 0 is valid and
  // gives a return of -1. Equity 1,100,000 on a principal of 1,000,000 gives a net value of 1.1, a
  // return of 0.1 and a profit of 100,000.
  if (equity !== null && principal) {
    return [
      { key: 'netValue', value: equity / principal, note: '权益 ÷ 本金', isLive: true },
      { key: 'total_return', value: equity / principal - 1, note: '成立以来 · 实时', isLive: true },
      { key: 'totalPnl', value: equity - principal, note: '权益 − 本金', isLive: true },
    ]
  }
  // Without live figures all three derive from the settled return: 0.05 becomes a net value of
  // 1.05 and, on 1,000,000, a profit of 50,000. With no principal only the profit is lost.
  const settled = performanceMetricValue(record, 'total_return')
  return [
    { key: 'netValue', value: settled === null ? null : 1 + settled, note: daysNote(record) },
    { key: 'total_return', value: settled, note: '成立以来' },
    { key: 'totalPnl', value: settled !== null && principal ? settled * principal : null, note: '成立以来' },
  ]
}

function liveDrawdown({ daily }: SimulationPerformance, equity: number | null, principal: number | null) {
  // Null here sends the caller back to the settled drawdown. An empty `daily` list still passes,
  // as the peak then is the starting value of 1.
  if (equity === null || equity <= 0 || !principal || !daily) return null
  // The peak is the highest settled net value, but at least 1. With a peak of 1.2 and equity at
  // 1.08 times the principal, the result is 1.08 / 1.2 - 1, about -0.1. Equity above the peak
  // would give a positive number, which the outer Math.min turns into 0.
  return Math.min(0, equity / principal / Math.max(1, ...compoundNavSeries(daily).nav) - 1)
}

function troughNote({ drawdowns }: SimulationPerformance): string {
  // Depths are negative, so the smallest is the deepest, and a null depth counts as 0. The
  // explicit start value matters: reducing an empty list without one throws, while here it yields
  // undefined and the note falls back.
  const deepest = drawdowns.reduce(
    (found, next) => ((next.depth ?? 0) < (found.depth ?? 0) ? next : found),
    drawdowns[0],
  )
  return deepest?.trough_date ? `谷底 ${deepest.trough_date}` : NO_VALUE
}

function drawdownReadings(record: SimulationPerformance, live: number | null): Reading[] {
  const isLive = live !== null
  // `??` keeps a live drawdown of 0, which means standing at the peak, instead of replacing it
  // with the settled one.
  const current = live ?? performanceMetricValue(record, 'current_drawdown')
  const settledMaximum = performanceMetricValue(record, 'max_drawdown')
  // The present drawdown can exceed the settled maximum: -0.12 now against -0.10 settled makes
  // -0.12 the maximum. With no settled maximum, Infinity lets any present figure take its place,
  // so a live drawdown fills both readings even for a young account.
  const isDeepestNow = current !== null && current < (settledMaximum ?? Infinity)
  const position = (current ?? 0) < UNDERWATER ? '水下运行中' : '接近新高'
  return [
    {
      key: 'max_drawdown',
      value: isDeepestNow ? current : settledMaximum,
      note: isLive && isDeepestNow ? '实时谷底' : troughNote(record),
      isLive,
    },
    // Without a figure nothing can be said of how near the peak it is.
    {
      key: 'current_drawdown',
      value: current,
      note: current === null ? '' : `${position} · ${isLive ? '实时' : '结算'}`,
      isLive,
    },
  ]
}

export function accountKpiRows(
  performanceReply: UnknownRecord,
  funds: SimulationFunds,
  principal: number | null,
  market: SimulationMarket,
): Figure[] {
  const record = normalizePerformance(performanceReply)
  const equity = accountEquity(funds)
  const settled = (key: Reading['key'], note: string) => ({ key, value: performanceMetricValue(record, key), note })
  // The field for open profit depends on the market; `holdingPnl` is the fallback for both.
  const floatPnl = firstFiniteField(funds, market === 'future' ? 'holdingPnlOpen' : 'floatPnl', 'holdingPnl')

  const readings: Reading[] = [
    ...returnReadings(record, equity, principal),
    settled('annual_return', daysNote(record)),
    settled('volatility', '日收益年化'),
    settled('sharpe_ratio', 'rf = 0'),
    settled('sortino_ratio', '仅罚下行波动'),
    ...drawdownReadings(record, liveDrawdown(record, equity, principal)),
    { key: 'floatPnl', value: floatPnl, note: '持仓实时' },
  ]

  return readings.map(({ key, value, note, isLive }) => {
    const { label, kind, isToned }: Indicator = Indicators[key]
    // The net value is derived from the total return and has no entry of its own in
    // `insufficient`, so it borrows that metric's hint. Live readings skip the test.
    const gapHint = isLive ? null : insufficientDaysNote(record, key === 'netValue' ? 'total_return' : key)
    // A hint replaces both the value's text and, below, its note, so the days needed appear where
    // the note would stand.
    const text = gapHint ? '数据不足' : (formatMetricValue(value, kind) ?? NO_VALUE)
    return {
      metric: key,
      label,
      value,
      text,
      tone: isToned ? signTone(value) : undefined,
      note: gapHint ?? note,
      gapHint,
    }
  })
}
