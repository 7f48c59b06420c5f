import type { Diagnostic } from '../../../src/services/api/records/research'
import { isRecord } from '../../../src/utils/values'
import type { Fields } from '../../core/body'
import { dayIndexes } from '../../prices/calendar'
import { BenchmarkSymbols, findInstrument } from '../../prices/instruments'
import { StockPools } from '../engine/analysis'
import { KindWords } from '../kinds'
import type { Asset } from '../state'

const Openers: Record<string, string> = { ')': '(', ']': '[', '}': '{' }
const TEXTS_AND_COMMENTS = /"""[^]*?"""|'''[^]*?'''|"[^"\n]*"|'[^'\n]*'|#.*/g

/** The field that is at fault and what is wrong with it, or false. */
type Finding = [field: string, message: string] | false

function unmatchedBracket(code: string): Diagnostic | undefined {
  const lines = code.replace(TEXTS_AND_COMMENTS, text => text.replace(/[^\n]/g, '')).split('\n')
  const open: { bracket: string; line: number }[] = []
  for (const [index, text] of lines.entries()) {
    for (const bracket of text.match(/[()[\]{}]/g) ?? []) {
      if (!Openers[bracket]) open.push({ bracket, line: index + 1 })
      else if (open.pop()?.bracket !== Openers[bracket]) return { line: index + 1, message: `多余的括号 ${bracket}` }
    }
  }
  return open[0] && { line: open[0].line, message: `括号 ${open[0].bracket} 没有闭合` }
}

export function sourceDiagnostics({ kind, code, codeType }: Asset): Diagnostic[] {
  if (!code.trim()) return [{ line: 1, message: `${KindWords[kind].noun}代码不能为空` }]
  if (codeType === 'python' && !code.includes('def ')) return [{ line: 1, message: '缺少函数定义' }]
  const unmatched = unmatchedBracket(code)
  return unmatched ? [unmatched] : []
}

function isDay(value: unknown): value is string {
  return typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value) && !Number.isNaN(Date.parse(value))
}

function checkPeriod({ period_start: start, period_end: end }: Fields, maxYears: number, minDays: number): Finding {
  if (!isDay(start)) return ['period_start', '请填写开始日期']
  if (!isDay(end)) return ['period_end', '请填写结束日期']
  if (end < start) return ['period_end', '结束日期不能早于开始日期']
  if (end > `${Number(start.slice(0, 4)) + maxYears}${start.slice(4)}`)
    return ['period_end', `区间不能超过 ${maxYears} 年`]
  return dayIndexes(start, end).length < minDays && ['period_end', '区间内没有足够的行情数据']
}

function checkChoice(values: Fields, field: string, choices: readonly unknown[], label: string): Finding {
  return !choices.includes(values[field]) && [field, `请选择${label}`]
}

function checkNumber(values: Fields, field: string, label: string, mayBeZero: boolean): Finding {
  const value = values[field]
  const isValid = typeof value === 'number' && value <= 1e12 && (mayBeZero ? value >= 0 : value > 0)
  return !isValid && [field, `${label}必须是${mayBeZero ? '不小于' : '大于'} 0 的数字`]
}

function checkEtfs({ symbols }: Fields): Finding {
  if (!Array.isArray(symbols) || !symbols.length) return ['symbols', '请至少填写一个 ETF 代码']
  const unknown = symbols.filter(symbol => findInstrument(symbol)?.market !== 'etf')
  return unknown.length > 0 && ['symbols', `没有 ${unknown[0]} 的行情数据`]
}

function factorFindings({ market, parameters }: Asset): Finding[] {
  return [
    checkPeriod(parameters, 5, 2),
    checkChoice(parameters, 'adjustment_cycle', [1, 3, 5, 10, 20, 30], '调仓周期'),
    checkChoice(parameters, 'group_number', [3, 5, 10, 20], '分组数量'),
    checkChoice(parameters, 'factor_direction', [1, -1], '因子方向'),
    market === 'stock' && checkChoice(parameters, 'stock_pool', Object.keys(StockPools), '股票池'),
    market === 'etf' && checkEtfs(parameters),
  ]
}

function strategyFindings({ market, parameters }: Asset): Finding[] {
  const backtest = isRecord(parameters.backtest) ? parameters.backtest : {}
  return [
    checkPeriod(backtest, backtest.frequency === '1M' ? 1 : 10, 1),
    checkChoice(backtest, 'frequency', ['1d', '1M'], '回测频率'),
    checkNumber(backtest, 'init_balance', '初始资金', false),
    checkNumber(backtest, 'commission_rate', '手续费', true),
    checkNumber(backtest, 'slippage', '滑点', true),
    market === 'future' && checkNumber(backtest, 'margin_rate', '保证金倍率', false),
    market !== 'future' && checkChoice(backtest, 'standard_symbol', Object.keys(BenchmarkSymbols), '基准指数'),
    market === 'etf' && checkEtfs(backtest),
  ]
}

export function parameterDiagnostics(asset: Asset): Diagnostic[] {
  const [findings, prefix] =
    asset.kind === 'factor' ? [factorFindings(asset), ''] : [strategyFindings(asset), 'backtest.']
  return findings.flatMap(finding => (finding ? [{ field: prefix + finding[0], message: finding[1] }] : []))
}
