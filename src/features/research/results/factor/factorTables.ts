/** The rows of an analysis's tables. The order of a row's members is the order of the columns. */
import { hasOwn, isRecord, objectOrEmpty, ownValue, type UnknownRecord } from '@/utils/values'
import { indicatorKey } from '../format/labels'
import { hasMembers, isPresent, valueText } from '../format/looseValues'
import { percentPointsText } from '../format/numberText'
import { rankIcText } from '../runMetrics'

/** Explains the excess return column of stock factors. */
export const DailyBenchmarkNote =
  '日基准是股票池内因子值和调仓周期前瞻收益均有效样本的等权平均前瞻收益。该基准在剔除不可交易样本前计算。分组超额收益 = 组收益 − 日基准。超额年化 = 日超额算术均值 × 252 ÷ 调仓周期，按线性方式年化，不代表复利或指数收益。'

const PortfolioNames: Record<string, string> = { long_short: '多空组合', long_short_2: '多空组合2' }

/**
 * The new names carry the unit, because their labels say that the figures are percentage points.
 */
const PercentagePointKeys = {
  maxDrawdown: 'maxDrawdownPercentagePoints',
  excessMaxDrawdown: 'excessMaxDrawdownPercentagePoints',
  max_drawdown: 'max_drawdown_percentage_points',
  excess_max_drawdown: 'excess_max_drawdown_percentage_points',
}

/**
 * Takes a list, a record with a `rows` list, or a single record as one row. A plain member of a
 * list is wrapped, so [3] gives [{ value: 3 }]; a record without members gives no rows.
 */
export function tableRows(value: unknown): UnknownRecord[] {
  if (Array.isArray(value)) return value.map(row => (typeof row === 'object' ? objectOrEmpty(row) : { value: row }))
  if (isRecord(value) && Array.isArray(value.rows)) return tableRows(value.rows)
  return hasMembers(value) ? [value] : []
}

/**
 * The prefix goes first and the case second, so 'factor.series.Rank_IC' is compared as 'rank_ic'.
 */
function isRankIcRow(row: UnknownRecord): boolean {
  return ['rank_ic', 'rank_ic_mean'].includes(indicatorKey(valueText(row.indicator)).toLowerCase())
}

/**
 * Overwrites whichever of the two columns the row already has, or both. `factor_value` is added
 * only when it has neither, so that no needless column appears.
 */
function withFigure(row: UnknownRecord, figure: string): UnknownRecord {
  const keys = ['factor_value', 'factor1'].filter(key => hasOwn(row, key))
  return { ...row, ...Object.fromEntries((keys.length ? keys : ['factor_value']).map(key => [key, figure])) }
}

/** The indicators, with the same Rank IC as the metric card. */
export function factorDataRows(run: unknown): UnknownRecord[] {
  const rows = tableRows(objectOrEmpty(run).factor_data)
  const rankIc = rankIcText(run)
  if (rankIc === undefined) return rows
  // Without a Rank IC row the figure is appended as the last row; otherwise each matching row is
  // restated in its place.
  if (!rows.some(isRankIcRow)) return [...rows, { indicator: 'factor.series.Rank_IC', factor_value: rankIc }]
  return rows.map(row => (isRankIcRow(row) ? withFigure(row, rankIc) : row))
}

/**
 * 'group_3' becomes 分组3. A name that fits neither the table nor the pattern stays as it is.
 */
function groupName(key: unknown): string {
  const text = valueText(key)
  return ownValue(PortfolioNames, text) ?? text.replace(/^group_(\d+)$/, '分组$1')
}

/**
 * Works on a copy and leaves the row sent untouched. A drawdown is deleted and added again under
 * its new key, so its column moves to the end.
 */
function inPercentagePoints(row: UnknownRecord): UnknownRecord {
  const restated = { ...row }
  for (const [key, pointsKey] of Object.entries(PercentagePointKeys)) {
    if (!hasOwn(row, key)) continue
    delete restated[key]
    restated[pointsKey] = percentPointsText(row[key])
  }
  return restated
}

/**
 * `group_order` decides both the order and the choice: a group that it doesn't list is left out,
 * and a listed key without a record is skipped. The key serves as the group's name only if the row
 * has none.
 */
function orderedGroups(summary: UnknownRecord): UnknownRecord[] {
  const groups = objectOrEmpty(summary.by_key)
  const keys = Array.isArray(summary.group_order) ? summary.group_order.map(valueText) : Object.keys(groups)
  return keys.flatMap(key => {
    const row = ownValue(groups, key)
    return isRecord(row) ? [{ ...row, group: row.group ?? key }] : []
  })
}

export function groupReturnRows(summary: unknown, market: unknown = ''): UnknownRecord[] {
  const rows = Array.isArray(summary) ? summary.map(objectOrEmpty) : orderedGroups(objectOrEmpty(summary))
  return rows
    .map(row => (isPresent(row.group) ? { ...row, group: groupName(row.group) } : row))
    .map(row => (market === 'future' ? inPercentagePoints(row) : row))
}

/**
 * A `value` next to a present `raw_value` is the standardized one, and for futures it is taken as
 * such in any case. The renamed member comes last in the row, after the others.
 */
export function latestFactorValueRows(latest: unknown, market: unknown = ''): UnknownRecord[] {
  return tableRows(latest).map(row => {
    if (!hasOwn(row, 'value')) return row
    const { value, ...others } = row
    const isStandardized = market === 'future' || isPresent(row.raw_value)
    return { ...others, [isStandardized ? 'standardized_factor_value' : 'factor_value']: value }
  })
}
