/*
 * Defines the table of daily reports in two halves that have to agree: dailyReportRow brings the
 * differing field names of a report to one set of keys, and dailyReportColumns refers to those
 * same keys for labels and formats. A key renamed in one must be renamed in the other.
 */
import { isPresent } from '@/features/research/results/format/looseValues'
import { isFiniteNumber, type UnknownRecord } from '@/utils/values'
import { formatCompactDate } from '../../format/dates'
import type { SimulationColumn } from '../../table/columns'

/** The first key that is there decides, even when it holds no number. */
function firstPresentNumber(item: UnknownRecord, ...keys: string[]): number | null {
  // The order of the keys is their priority. With no key present the value stays undefined and the
  // result is null, not 0.
  const value = keys.map(key => item[key]).find(isPresent)
  return isFiniteNumber(value) ? value : null
}

export function dailyReportRow(item: UnknownRecord) {
  return {
    date: formatCompactDate(item.tradeDate ?? item.date),
    totalValue: firstPresentNumber(item, 'totalValue', 'total_value'),
    unitNet: firstPresentNumber(item, 'unitNet', 'netValue', 'addNet'),
    dailyPnl: firstPresentNumber(item, 'dailyPnl', 'pnl'),
    dailyReturn: firstPresentNumber(item, 'dailyPnlRate', 'returnRate', 'return'),
    drawdown: firstPresentNumber(item, 'maxDrawdown', 'max_drawdown'),
  }
}

export function dailyReportColumns(isStock: boolean): SimulationColumn[] {
  return [
    { key: 'date', label: '交易日', width: 116 },
    { key: 'totalValue', label: isStock ? '总资产' : '动态权益', format: 'money', width: 130 },
    { key: 'unitNet', label: '单位净值', format: 'num4' },
    { key: 'dailyPnl', label: '当日盈亏', format: 'money', tone: 'sign', width: 125 },
    { key: 'dailyReturn', label: '收益率', format: 'percent', tone: 'sign' },
    { key: 'drawdown', label: '最大回撤', format: 'drawdown' },
  ]
}
