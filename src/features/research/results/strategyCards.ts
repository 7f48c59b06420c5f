/*
 * Builds the metric cards of a strategy run. The rules say which figures appear, under which field
 * names they may arrive and how they are written; each figure is then read through runMetric and
 * paired with a help text that may quote further numbers from the same run. A figure that comes
 * back null keeps its card and shows NO_VALUE.
 */
import { NO_VALUE } from '@/utils/text'
import { objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { toneOf } from './format/colors'
import { valueText } from './format/looseValues'
import type { MetricCard } from './metricCard'
import { formatGroupedNumber } from './format/numberText'
import { runMetric } from './runMetrics'
import { UnfinishedStatuses } from './runStatus'

/** Below this volatility a Sharpe ratio says little. */
const LOW_VOLATILITY = 0.01

const Formats = {
  // The product is checked, not the ratio, because a huge finite ratio can overflow to Infinity
  // when multiplied by 100. A ratio of 0.5 is formatted as 50.
  percent: (ratio: number) => (Number.isFinite(ratio * 100) ? `${formatGroupedNumber(ratio * 100, 2)}%` : NO_VALUE),
  // The sign is written ahead of the currency mark and only the magnitude is formatted, so -5
  // starts with "-¥".
  money: (amount: number) => `${amount < 0 ? '-' : ''}¥${formatGroupedNumber(Math.abs(amount), 2)}`,
  count: (count: number) => formatGroupedNumber(count, 0),
  number: (number: number) => formatGroupedNumber(number, 2),
}

/** `names` are those that the figure may be sent under. */
type CardRule = [key: string, names: string[], label: string, format: keyof typeof Formats]

const HelpTexts: Record<string, string> = {
  total_return: '回测区间内，账户权益相对初始资金的累计涨跌幅。',
  annual_return: '把区间收益按一年折算；回测区间很短时数值可能被放大。',
  max_drawdown: '从期初权益开始，并按每日收盘权益寻找历史高点到后续低点的最大回落幅度；幅度越小越好。',
  sharpe: '单位波动承担的收益，数值越高表示风险调整后的表现越好。',
  trade_count: '回测期间成交的买卖或开平仓记录数量。',
  final_equity: '回测结束时的账户权益，等于初始资金加累计盈亏；运行中显示当前权益。',
  cash_dividend_total: '回测期间实际入账的现金分红总额。',
  benchmark_return: '回测区间内基准的累计收益率。',
  benchmark_return_year: '把基准区间收益按一年折算。',
  sortino: '按下行风险调整后的收益，越高越好。',
  kama_ratio: '年化收益除以最大回撤，越高越好。',
}

function hasDividends(run: UnknownRecord): boolean {
  const total = objectOrEmpty(run.metrics).cash_dividend_total
  // A total of zero still counts. A negative, non-finite or textual total hides the card, and so
  // does any market but stock.
  return run.market === 'stock' && typeof total === 'number' && Number.isFinite(total) && total >= 0
}

function cardRules(run: UnknownRecord): CardRule[] {
  // Lower-cased to match the list. An unfinished run looks for current_equity before final_equity
  // and changes the label, but the key stays final_equity so that HelpTexts still finds its entry.
  const isLive = UnfinishedStatuses.includes(valueText(run.status).toLowerCase())
  const rules: CardRule[] = [
    ['total_return', ['total_return', 'return'], '总收益', 'percent'],
    ['annual_return', ['annual_return', 'annualized_return'], '年化收益', 'percent'],
    ['max_drawdown', ['max_drawdown', 'maximum_drawdown'], '最大回撤', 'percent'],
    ['sharpe', ['sharpe', 'sharpe_ratio'], '夏普比率', 'number'],
    ['trade_count', ['trade_count', 'total_trades'], '交易笔数', 'count'],
    isLive
      ? ['final_equity', ['current_equity', 'equity', 'final_equity'], '当前权益', 'money']
      : ['final_equity', ['final_equity', 'equity'], '最终权益', 'money'],
    ['cash_dividend_total', ['cash_dividend_total'], '现金分红', 'money'],
    ['benchmark_return', ['benchmark_return'], '基准收益', 'percent'],
    ['benchmark_return_year', ['benchmark_return_year'], '基准年化收益', 'percent'],
    ['sortino', ['sortino', 'sortino_ratio'], '索提诺比率', 'number'],
    ['kama_ratio', ['kama_ratio', 'calmar_ratio'], '卡玛比率', 'number'],
  ]
  return rules.filter(([key]) => key !== 'cash_dividend_total' || hasDividends(run))
}

function helpText(run: UnknownRecord, key: string, figure: number | null): string {
  const notes = [HelpTexts[key]]
  // The hurdle is looked up for these two ratios alone. A rate of zero still adds its sentence;
  // only null leaves it out.
  const hurdle = key === 'sharpe' || key === 'sortino' ? runMetric(run, 'risk_free_rate') : null
  if (hurdle !== null) notes.push(`本次回测采用 ${Formats.percent(hurdle)} 的年化收益门槛。`)

  const volatility =
    key === 'sharpe' && figure !== null ? runMetric(run, 'volatility', ['annualized_volatility']) : null
  // Both bounds are exclusive: 0.005 adds the warning, while 0 and 0.01 do not.
  if (volatility !== null && volatility > 0 && volatility < LOW_VOLATILITY) {
    notes.push(`本次年化波动率为 ${Formats.percent(volatility)}，夏普比率对收益变化较敏感。`)
  }
  return notes.join(' ')
}

export function strategyCards(run: UnknownRecord): MetricCard[] {
  // The first name is split from its aliases because runMetric takes them as separate arguments.
  return cardRules(run).map(([key, [name, ...aliases], label, format]) => {
    const figure = runMetric(run, name, aliases)
    return {
      key,
      label,
      help: helpText(run, key, figure),
      value: figure === null ? NO_VALUE : Formats[format](figure),
      tone: format === 'count' || format === 'money' ? 'neutral' : toneOf(figure, key === 'max_drawdown'),
    }
  })
}
