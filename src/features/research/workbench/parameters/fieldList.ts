/** Run parameters have no schema: each value's key and type decide whether, where and how it is shown. */
import { isRecord, ownValue, type UnknownRecord } from '@/utils/values'

export interface ParameterField {
  /** Kept apart from `path`, since a key may itself hold a dot. */
  segments: string[]
  /** As the gateway names the field in its diagnostics. */
  path: string
  key: string
  value: unknown
  /** A setting of the run. The others are the source's own, and mean nothing to us whatever their key. */
  isMain: boolean
}

export interface ParameterIssue {
  field?: string
  message: string
}

const FieldLabels: Record<string, string> = {
  period_start: '开始日期',
  period_end: '结束日期',
  frequency: '频率',
  init_balance: '初始资金',
  commission_rate: '手续费率',
  slippage: '滑点',
  standard_symbol: '基准指数',
  margin_rate: '保证金倍率',
  adjustment_cycle: '调仓周期',
  group_number: '分组数量',
  factor_direction: '因子方向',
  stock_pool: '股票池',
  symbols: 'ETF 标的池',
  market_type: '合约类型',
}

/** Keys that could reach an object's prototype when written. */
const UnsafeKeys = ['__proto__', 'prototype', 'constructor']
const PeriodKeys = ['period_start', 'period_end']
const LAST_RANK = 100

function fieldAt(segments: string[], value: unknown): ParameterField {
  const isMain = segments.length === 1 || segments[0] === 'backtest'
  return { segments, path: segments.join('.'), key: segments[segments.length - 1], value, isMain }
}

function flatten(parameters: UnknownRecord, parents: string[] = []): ParameterField[] {
  return Object.entries(parameters)
    .filter(([key]) => !UnsafeKeys.includes(key))
    .flatMap(([key, value]) =>
      isRecord(value) ? flatten(value, [...parents, key]) : fieldAt([...parents, key], value),
    )
}

/** An analysis of ETFs names its pool code by code. */
export function isEtfListMode(parameters: UnknownRecord, market: string): boolean {
  return market === 'etf' && !parameters.backtest
}

function visibleFields(parameters: UnknownRecord, market: string): ParameterField[] {
  const hasEtfList = isEtfListMode(parameters, market)
  const hiddenKeys = market === 'future' ? ['stock_pool', 'standard_symbol'] : ['market_type', 'margin_rate']
  if (hasEtfList) hiddenKeys.push('stock_pool')

  const fields = flatten(parameters).filter(field => !field.isMain || !hiddenKeys.includes(field.key))
  if (hasEtfList && !fields.some(field => field.path === 'symbols')) fields.push(fieldAt(['symbols'], []))
  return fields
}

function keyOrder(market: string): string[] {
  if (market === 'future') return ['init_balance', 'margin_rate', 'slippage', 'commission_rate', 'frequency']
  const backtestKeys = ['frequency', 'init_balance', 'commission_rate', 'slippage', 'standard_symbol']
  const analysisKeys = ['adjustment_cycle', 'group_number', 'factor_direction']
  return [...backtestKeys, ...analysisKeys, market === 'etf' ? 'symbols' : 'stock_pool', 'market_type']
}

/** The period's dates, start first, and the other fields in the order in which they are shown. */
export function arrangeFields(parameters: UnknownRecord, market: string) {
  const fields = visibleFields(parameters, market)
  const period = PeriodKeys.flatMap(key => fields.find(field => field.isMain && field.key === key) ?? [])

  const order = keyOrder(market)
  const rankOf = ({ isMain, key }: ParameterField) => (isMain && order.includes(key) ? order.indexOf(key) : LAST_RANK)
  const others = fields
    .filter(field => !period.includes(field))
    .sort((a, b) => rankOf(a) - rankOf(b) || fields.indexOf(a) - fields.indexOf(b))
  return { period, others }
}

export function fieldCaption({ key, isMain, segments }: ParameterField, market: string): string {
  if (isMain && key === 'commission_rate' && market === 'future') return '手续费倍率'
  const label = ownValue(FieldLabels, key) ?? key
  return isMain ? label : `${label} · ${segments[0]}`
}

export function issueMessages({ path, key }: ParameterField, issues: readonly ParameterIssue[]): string[] {
  const names = [path, key, `parameters.${path}`, `parameters_draft.${path}`]
  return issues.filter(({ field }) => field !== undefined && names.includes(field)).map(issue => issue.message)
}
