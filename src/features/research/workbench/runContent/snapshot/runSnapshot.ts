/** The parameters and the source with which a run was frozen, as the texts that are shown. */
import type { ResearchAssetKind } from '@/services/api/records/research'
import { groupThousands, NO_VALUE } from '@/utils/text'
import { isRecord, objectOrEmpty, ownValue, textOf, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { BenchmarkLabels } from '../../../results/format/labels'
import { hasMembers, isPresent, trimmedText } from '../../../results/format/looseValues'
import { formatNumberText } from '../../../results/format/numberText'

/**
 * Built through `field`, so a missing value is NO_VALUE and not an empty text; `labelled` relies
 * on that.
 */
interface SnapshotField {
  key: string
  label: string
  value: string
}

/**
 * Two views of the same parameters: the summary skips what is missing, while most fields stay in
 * place and show a dash.
 */
interface ParameterView {
  summary: string
  fields: SnapshotField[]
}

/** All that `buildRunSnapshot` reads of a run. */
export const SnapshotInputs = [
  'market',
  'params',
  'parameters',
  'factor_binding',
  'factor_version_snapshot',
  'code',
  'code_type',
]

/**
 * The keys are case-sensitive, and a frequency without an entry is shown as its own code.
 */
const FrequencyLabels = { '1d': '日线', '1M': '分钟' }
const FactorSourceLabels = { formula: '本次运行公式', python: '本次运行代码' }

const field = (key: string, label: string, text: string): SnapshotField => ({ key, label, value: text || NO_VALUE })
/**
 * Drops empty texts only; the text '0' is truthy and stays.
 */
const joined = (parts: string[]) => parts.filter(Boolean).join(' · ')
const labelled = ({ label, value }: SnapshotField) => (value === NO_VALUE ? '' : `${label} ${value}`)

/**
 * Finite numbers are accepted as well as texts, so a symbol given as 159915 is not lost.
 */
function plainText(value: unknown): string {
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : trimmedText(value)
}

/**
 * The unit brings its own leading space: 5 with ' 日' gives '5 日'. Zero gives '0', since only null
 * counts as missing.
 */
function numberText(value: unknown, unit = ''): string {
  const number = toNumberOrNull(value)
  return number === null ? '' : `${number}${unit}`
}

function periodText(start: string, end: string): string {
  if (start && end) return `${start} 至 ${end}`
  // With neither date, `end &&` yields the empty text, which `joined` then drops.
  return start ? `开始 ${start}` : end && `结束 ${end}`
}

/** A loss that rounds to zero loses its sign. */
export function formatYuanFixed(value: unknown): string {
  const amount = toNumberOrNull(value)
  if (amount === null) return NO_VALUE
  // The pattern matches at the start even without a minus, so the currency sign lands after any
  // sign: '-1.01' becomes '-¥1.01' and '5.00' becomes '¥5.00'.
  return groupThousands(formatNumberText(amount, { fractionDigits: 2 })).replace(/^-?/, '$&¥')
}

function periodOf(parameters: UnknownRecord): ParameterView {
  const [start, end] = [parameters.period_start, parameters.period_end].map(plainText)
  return {
    summary: periodText(start, end),
    fields: [field('period_start', '开始日期', start), field('period_end', '结束日期', end)],
  }
}

function poolFields(params: UnknownRecord, market: unknown): SnapshotField[] {
  // A list of symbols decides the pool whatever the market is. An empty list still gives the
  // field, with a dash.
  if (Array.isArray(params.symbols)) {
    return [field('symbols', 'ETF 标的池', params.symbols.map(plainText).filter(Boolean).join(', '))]
  }
  const [key, label] = market === 'future' ? ['market_type', '合约类型'] : ['stock_pool', '股票池']
  return isPresent(params[key]) ? [field(key, label, plainText(params[key]))] : []
}

function factorParameters({ params, market }: UnknownRecord): ParameterView {
  // An array is refused here too; with no fields, `buildRunSnapshot` reports the parameters as
  // unavailable.
  if (!isRecord(params)) return { summary: '', fields: [] }
  const period = periodOf(params)
  const cycle = numberText(params.adjustment_cycle, ' 日')
  const groups = numberText(params.group_number, ' 组')
  // Strict comparison with the numbers: the text '1' gives no direction.
  const direction = params.factor_direction === 1 ? '正向' : params.factor_direction === -1 ? '反向' : ''
  const pool = poolFields(params, market)

  return {
    summary: joined([
      period.summary,
      cycle && `调仓 ${cycle}`,
      groups && `分组 ${groups}`,
      direction,
      ...pool.map(labelled),
    ]),
    fields: [
      ...period.fields,
      field('adjustment_cycle', '调仓周期', cycle),
      field('group_number', '分组数量', groups),
      field('factor_direction', '因子方向', direction),
      ...pool,
    ],
  }
}

/**
 * Each market extends the same three fields: futures add a margin multiplier, stocks a benchmark,
 * and others add nothing. For futures the commission is labelled as a multiplier instead of a
 * rate.
 */
function accountFields(backtest: UnknownRecord, { market, params }: UnknownRecord): SnapshotField[] {
  const fields = [
    field('init_balance', '初始资金', formatYuanFixed(backtest.init_balance)),
    field('commission_rate', market === 'future' ? '手续费倍率' : '手续费率', numberText(backtest.commission_rate)),
    field('slippage', '滑点', numberText(backtest.slippage)),
  ]
  if (market === 'future')
    return [...fields, field('margin_rate', '保证金倍率', numberText(backtest.margin_rate, ' 倍'))]
  if (market !== 'stock') return fields
  // The backtest's own benchmark comes first, then that of the run's `params`; one without a label
  // is shown by its code.
  const benchmark = plainText(backtest.standard_symbol) || plainText(objectOrEmpty(params).standard_symbol)
  return [...fields, field('standard_symbol', '基准指数', ownValue(BenchmarkLabels, benchmark) ?? benchmark)]
}

function strategyParameters(run: UnknownRecord): ParameterView {
  // Only stock runs may fall back on `params`. Since `??` passes over null and undefined alone, an
  // empty `backtest` record is not replaced by them.
  const backtest = objectOrEmpty(run.parameters).backtest ?? (run.market === 'stock' ? run.params : undefined)
  if (!hasMembers(backtest)) return { summary: '', fields: [field('backtest', '回测参数', '不可用')] }
  const period = periodOf(backtest)
  const frequency = ownValue(FrequencyLabels, plainText(backtest.frequency)) ?? plainText(backtest.frequency)
  const account = accountFields(backtest, run)

  return {
    summary: joined([period.summary, frequency, ...account.map(labelled)]),
    fields: [...period.fields, field('frequency', '频率', frequency), ...account],
  }
}

function factorBindingFields({ factor_binding: binding, factor_version_snapshot }: UnknownRecord): SnapshotField[] {
  // Without a binding, a snapshot by itself adds no fields.
  if (!hasMembers(binding)) return []
  const snapshot = objectOrEmpty(factor_version_snapshot)
  const title = plainText(snapshot.factor_title) || plainText(snapshot.title) || plainText(binding.factor_id)
  const name = plainText(snapshot.name)
  // Version 3 named 稳健 reads 'V3 · 稳健'. Without a version number the name stands alone, and
  // failing that the id from the binding.
  const version = isPresent(snapshot.version)
    ? joined([`V${plainText(snapshot.version)}`, name])
    : name || plainText(binding.factor_version_id)
  return [field('factor_binding', '因子绑定', title), field('factor_version', '因子版本', version)]
}

/**
 * The code is passed on with its whitespace intact; trimming only decides whether there is any.
 * Every type other than 'formula' is treated as Python.
 */
function runSourceBlock(run: UnknownRecord, kind: ResearchAssetKind) {
  const sourceCode = textOf(run.code) ?? ''
  const factorLabel = ownValue(FactorSourceLabels, plainText(run.code_type)) ?? '本次运行源码'
  return {
    sourceCode,
    sourceAvailable: sourceCode.trim() !== '',
    sourceLanguage: run.code_type === 'formula' ? ('formula' as const) : ('python' as const),
    sourceLabel: kind === 'factor' ? factorLabel : '本次运行代码',
  }
}

/**
 * `parametersAvailable` looks at the parameter fields before the factor binding is appended, so a
 * binding alone cannot make it true.
 */
export function buildRunSnapshot(kind: ResearchAssetKind, run: UnknownRecord) {
  const { summary, fields } = kind === 'factor' ? factorParameters(run) : strategyParameters(run)
  return {
    summary,
    fields: kind === 'factor' ? fields : [...fields, ...factorBindingFields(run)],
    parametersAvailable: fields.length > 0,
    ...runSourceBlock(run, kind),
  }
}
